import { createHelper } from './helper.ts';
import { runProgram } from './runProgram.ts';

/**
 * The program that works on this computer for agents in the cloud. The app's host starts it, talks to
 * it over standard input and output, and ends it.
 */
runProgram(createHelper);
