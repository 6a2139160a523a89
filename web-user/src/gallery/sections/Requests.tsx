import type { ApprovalPayload } from '@qd/contracts/approval.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { ingestApprovals } from '@qd/core/stores/approvals.ts';
import { createStores } from '@qd/core/stores/index.ts';
import type { ApprovalRow as Row } from '@qd/core/timeline/rows.ts';
import { useEffect, useState, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { MailRequestCard } from '#session/approvals/cards/MailRequestCard.tsx';
import {
  AccessRequestCard,
  DesktopHelpCard,
  SecretRequestCard,
} from '#session/approvals/cards/RequestCard.tsx';
import { RespondNote } from '#session/approvals/cards/RequestNote.tsx';
import { ApprovalAsksMarker, ApprovalDockHost } from '#session/approvals/dock/ApprovalDockHost.tsx';
import { setDockMinimized } from '#session/approvals/dockState.ts';
import { ApprovalForm } from '#session/approvals/row/ApprovalForm.tsx';
import { ApprovalRow } from '#session/approvals/row/ApprovalRow.tsx';

const soon = () => new Date(Date.now() + 90_000).toISOString();

const secret: Partial<ApprovalPayload> = {
  kind: 'secret_request',
  secret_request: { label: 'Payment test key', env_name: 'PAYMENT_TEST_KEY' },
};
const place: Partial<ApprovalPayload> = {
  kind: 'sensitive_path',
  expires_at: soon(),
  sensitive_path: {
    machine_name: 'Shop Mac',
    path: '~/.ssh/config',
    op: 'exec',
    command: 'ssh -G deploy.tea-shop.example',
  },
};
const step: Partial<ApprovalPayload> = { kind: 'desktop_help' };

/** The requests of one dock each. */
const DOCKS: Record<string, Partial<ApprovalPayload>[]> = {
  command: [
    {
      tool: 'Bash',
      detail: 'npm run db:migrate -- --name tasting_sets\nnpm run seed -- --only teas',
    },
  ],
  'long command': [
    {
      tool: 'Bash',
      detail: Array.from({ length: 60 }, (_, index) => `mv photos/${index}.jpg "2026/${index}.jpg"`)
        .concat(`echo ${'x'.repeat(400)}`)
        .join('\n'),
    },
  ],
  'hidden signs': [{ tool: 'Bash', detail: 'echo done \u202E# ; rm -rf ~/work #' }],
  form: [
    {
      kind: 'question',
      questions: [
        {
          question_id: 'q1',
          header: 'Delivery',
          question: 'How do tasting sets reach the customer?',
          options: [
            { label: 'Pick up in the shop', description: 'Ready the same day' },
            { label: 'By post', description: 'Two to three days, 3.90 each' },
          ],
        },
        { question_id: 'q2', question: 'Anything else?' },
      ],
    },
  ],
  words: [{ kind: 'question', question: 'What is the project’s folder called?' }],
  secret: [secret],
  place: [place],
  step: [step],
  several: [step, secret, place, { tool: 'mcp__qd_local__write', detail: '~/shop/NOTES.md' }],
  later: [step, secret],
  mail: [
    {
      action: { type: 'send_email' },
      detail:
        'To: orders@leaf-supply.example\nSubject: Silver needle for May\nBody: Hello, please keep 4 kg of silver needle for us in May.',
    },
  ],
};

const ANSWERS = [
  { question: 'How do tasting sets reach the customer?', choices: ['By post'] },
  { question: 'Anything else?', choices: ['Wrap them as a gift'] },
];

/** How requests have ended. */
const ENDED: [string, Partial<Row>][] = [
  ['command', { decision: 'allow', scope: 'session', answeredBy: 'u1' }],
  ['hidden signs', { decision: 'allow', auto: true }],
  ['command', { decision: 'deny', answeredBy: 'u2' }],
  ['form', { decision: 'answer', answers: ANSWERS }],
  ['mail', { decision: 'allow' }],
  ['secret', { decision: 'answer' }],
  ['place', { decision: 'deny', answeredBy: 'u1' }],
  ['step', { decision: 'allow', answeredBy: 'u1' }],
];

/** What agents ask: in docks, in cards of their own, and in notes that lead to the dock. */
export default function Requests() {
  const [app] = useState(createApp);
  useEffect(() => setDockMinimized('later', true), []);
  const approvalOf = (name: string): ApprovalPayload =>
    app.stores.approvals.getState().byId[`${name} 0`]!.approval;

  return (
    <AppServicesProvider value={app}>
      {Object.keys(DOCKS)
        .filter((name) => name !== 'mail')
        .map((name) => (
          <Group key={name} title={name}>
            <ApprovalAsksMarker sessionId={name} />
            <ApprovalDockHost sessionId={name} />
          </Group>
        ))}
      <Group title="In the transcript">
        <AccessRequestCard sessionId="place" approval={approvalOf('place')} />
        <SecretRequestCard sessionId="secret" approval={approvalOf('secret')} />
        <DesktopHelpCard sessionId="step" approval={approvalOf('step')} />
        <MailRequestCard sessionId="mail" approval={approvalOf('mail')} />
        {['form', 'command', 'words'].map((name) => (
          <ApprovalForm key={name} sessionId={name} approval={approvalOf(name)} />
        ))}
        <div style={{ paddingLeft: 'var(--w-gutter)' }}>
          {['words', 'form', 'place', 'secret', 'step'].map((name) => (
            <RespondNote key={name} sessionId={name} approval={approvalOf(name)} />
          ))}
          {ENDED.map(([name, fields], index) => (
            <ApprovalRow
              key={index}
              sessionId="ended"
              row={{
                kind: 'approval',
                key: `${index}`,
                seq: index,
                turnId: 't1',
                approvalId: `ended ${index}`,
                approval: approvalOf(name),
                resolved: true,
                ...fields,
              }}
            />
          ))}
        </div>
      </Group>
    </AppServicesProvider>
  );
}

function Group({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="gal-group" style={{ width: 'min(100%, 560px)' }}>
      <h2>{title}</h2>
      {children}
    </div>
  );
}

/** Answers never arrive here, so that a pressed button shows how it waits. */
function createApp(): AppServices {
  const stores = createStores();
  stores.account.setAccount({ status: 'signedIn', userId: 'u1' });
  for (const [sessionId, requests] of Object.entries(DOCKS)) {
    const events = requests.map((fields, index) => ({
      session_id: sessionId,
      seq: index + 1,
      type: 'approval',
      created_at: new Date().toISOString(),
      payload: { approval_id: `${sessionId} ${index}`, kind: 'permission', ...fields },
    }));
    ingestApprovals(stores.approvals, sessionId, events);
  }
  const registries = createRegistries<ReactNode>();
  registries.drawerTabs.register({
    id: 'computer',
    type: 'computer',
    label: 'Cloud server',
    icon: 'computer',
    view: () => null,
  });
  const forever = () => new Promise<never>(() => {});
  return { stores, registries, api: { call: forever }, bus: { call: forever } } as never;
}
