/*
 * Draws the sign-in view once for each sample state, with a sign-in handler that does nothing.
 */
import '#start/gate.css';
import { SignInView, type SignInViewProps } from '#account/sign-in/SignInView.tsx';

/**
 * Each entry is spread after the idle defaults below, so `{}` shows those defaults unchanged.
 */
const STATES: readonly Partial<SignInViewProps>[] = [
  {},
  { start: { state: 'busy' } },
  { loginError: 'expired', start: { state: 'failed', error: new Error('blocked') } },
  { provider: 'google' },
];

export default function SignIn() {
  return STATES.map((state) => (
    <div key={JSON.stringify(state)} className="gal-group">
      <SignInView
        loginError={null}
        start={{ state: 'idle' }}
        onSignIn={() => undefined}
        {...state}
      />
    </div>
  ));
}
