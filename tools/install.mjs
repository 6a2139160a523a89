// Runs `npm ci` when the packages are missing or the lock file has changed since they were installed.
import { execSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync } from 'node:fs';

const lock = 'package-lock.json';
const installed = 'node_modules/.installed-lock.json';
if (!existsSync(installed) || !readFileSync(lock).equals(readFileSync(installed))) {
  console.log('Installing packages, about a minute');
  // Windows deletes no program that runs, and this one may have come with the packages.
  const install = process.platform === 'win32' ? 'install' : 'ci';
  execSync(`npm ${install} --ignore-scripts`, { stdio: 'inherit' });
  copyFileSync(lock, installed);
}

// What follows runs on the Node.js that has come with the packages, where there is one.
const isOld = (version) => Number.parseInt(version.slice(1), 10) < 24;
if (isOld(process.version) && isOld(execSync('node --version', { encoding: 'utf8' }))) {
  console.error(`This needs Node.js 24 or newer, and yours is ${process.version}.`);
  process.exit(1);
}
