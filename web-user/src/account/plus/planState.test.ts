/*
 * Runs each sample plan through `plusStateOf` and then through the three checks, so that one row
 * shows how a state is read and what follows from it.
 */
import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { describe, expect, it } from 'vitest';
import { plusIsActive, plusIsOff, plusIsOn, plusStateOf } from './planState.ts';

describe('plusStateOf', () => {
  it.each([
    { plus: undefined, state: undefined, on: false, active: false, off: false },
    { plus: { state: 'none' }, state: 'none', on: false, active: false, off: true },
    { plus: { state: 'expired' }, state: 'expired', on: false, active: false, off: true },
    { plus: { state: 'pending' }, state: 'pending', on: true, active: false, off: false },
    { plus: { state: 'past_due' }, state: 'past_due', on: true, active: true, off: false },
    { plus: { state: 'new', runnable: true }, state: 'active', on: true, active: true, off: false },
    { plus: { state: 'new' }, state: 'none', on: false, active: false, off: true },
    { plus: { state: null }, state: undefined, on: false, active: false, off: false },
  ])('reads $plus as $state', ({ plus, state, on, active, off }) => {
    // The cast lets in states that the type doesn't allow, such as "new" and null.
    const detail = { plus } as SubscriptionDetail;
    const known = plusStateOf(detail);
    expect({
      state: known?.state,
      on: plusIsOn(known),
      active: plusIsActive(known),
      off: plusIsOff(detail),
    }).toEqual({ state, on, active, off });
  });
});
