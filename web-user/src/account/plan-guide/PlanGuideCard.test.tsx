import { toApiError } from '@qd/core/api/errors.ts';
import { render, screen } from '@testing-library/react';
import { HashRouter } from 'react-router';
import { expect, it } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { PlanGuideCard } from './PlanGuideCard.tsx';
import { planGuideForError } from './planGuides.ts';

it.each([
  { reason: 'expired', href: '#/computer' },
  { reason: 'quota_exhausted', href: 'https://site.example/account/#/balance' },
])('leads from $reason to $href, in the desktop app too', ({ reason, href }) => {
  initI18n({ initial: 'en' });
  const site = { apiBase: 'https://site.example', legal: { terms: '', privacy: '' } };
  const platform = fakePlatform({
    appInfo: () => ({ version: '1', platform: 'linux', languages: ['en'], site }),
  });
  const refusal = toApiError(402, { code: 'ENTITLEMENT_REQUIRED', details: { reason } });
  render(
    <HashRouter>
      <PlatformProvider platform={platform}>
        <PlanGuideCard guide={planGuideForError(refusal)!} />
      </PlatformProvider>
    </HashRouter>,
  );
  expect(screen.getByRole('link').getAttribute('href')).toBe(href);
});
