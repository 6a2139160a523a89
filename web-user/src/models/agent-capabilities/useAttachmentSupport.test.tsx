/*
 * Runs useAttachmentSupport against a fake service that knows a single agent and checks what it
 * says about images and files. The support helper renders the hook, checks the text shown while
 * the answer is pending, lets the answer arrive and returns the settled result. The first table
 * covers what may be attached, the second the reasons given when it may not.
 */
import type { HarnessCapabilities } from '@qd/contracts/capabilities.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, it } from 'vitest';
import type { Services } from '#app/services/services.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import { useAttachmentSupport, type AttachmentSupportOptions } from './useAttachmentSupport.ts';

interface Case extends AttachmentSupportOptions {
  capabilities?: HarnessCapabilities;
  reported?: boolean;
  harness?: string;
}

/**
 * The defaults describe a codex agent that has reported and supports nothing, so a row names only
 * what differs. Whatever is left in options, such as localDevice, goes to the hook as is.
 */
async function support({ capabilities = {}, reported = true, harness, ...options }: Case) {
  const items = [{ harness: 'codex', capabilities, reported }];
  const services = { call: async () => ({ items }) } as unknown as Services;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>{children}</ServicesProvider>
  );
  const { result } = renderHook(() => useAttachmentSupport('w1', harness, options), { wrapper });
  const { unsupportedReason } = result.current;
  // The service answers through a promise, so the first render still counts as loading. This holds
  // for local rows too, since the image reason doesn't look at localDevice.
  expect(unsupportedReason).toBe('Checking what this agent supports…');
  // The empty async act lets the pending call resolve and React apply the new state. Without it
  // the loading result would be returned.
  await act(async () => {});
  return result.current;
}

// The expected reasons are English. With void the hook returns nothing, so Vitest neither waits
// for a result nor takes one for a cleanup function.
beforeEach(() => void initI18n({ initial: 'en' }));

const images = { supports_images: true };
const files = { supports_file_attachments: true };
const codex = { harness: 'codex' };

// An agent that takes only files still gets images, sent as files. On this computer that way is
// closed: in the third row localRef keeps files true, yet images stay false. In the fourth, files
// are false without localRef, and images pass only because the agent sees them itself.
it.each([
  { given: { ...codex, capabilities: images }, supported: true, files: false },
  { given: { ...codex, capabilities: files }, supported: true, files: true },
  {
    given: { ...codex, capabilities: files, localDevice: true, localRef: true },
    supported: false,
    files: true,
  },
  {
    given: { ...codex, capabilities: { ...images, ...files }, localDevice: true },
    supported: true,
    files: false,
  },
])('$given: images $supported, files $files', async ({ given, ...expected }) => {
  expect(await support(given)).toMatchObject(expected);
});

// The third row has no harness, so the text falls back to "This agent". In the last one the
// desktop hint wins because filesReason looks at localDevice before anything else.
it.each([
  {
    given: { ...codex, reported: false },
    unsupportedReason: 'Images can be added once your cloud server is ready',
    filesReason: 'Files can be added once your cloud server is ready',
  },
  {
    given: codex,
    unsupportedReason: 'Codex doesn’t support image attachments yet',
    filesReason: 'Your cloud server needs an upgrade to send files',
  },
  { given: {}, unsupportedReason: 'This agent doesn’t support image attachments yet' },
  {
    given: { ...codex, localDevice: true },
    filesReason: 'For tasks running on your computer, add files in the desktop app',
  },
])('$given: $unsupportedReason, $filesReason', async ({ given, ...reasons }) => {
  // toMatchObject compares only the fields a row lists, so a row may leave out a reason it isn't
  // about.
  expect(await support(given)).toMatchObject(reasons);
});
