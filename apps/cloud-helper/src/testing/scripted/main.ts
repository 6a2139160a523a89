import { runProgram } from '../../runProgram.ts';
import { createScriptedHelper } from './scriptedHelper.ts';

/** Stands behind what releases hide: `npm start -- --unreleased`. */
runProgram((options) =>
  createScriptedHelper({ ...options, harnesses: process.env.QD_SCRIPTED_HARNESSES }),
);
