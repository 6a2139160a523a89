// Runs `npm ci` when the packages are missing or the lock file has changed since they were installed.
import { execSync } from 'node:child_process';
import { copyFileSync, existsSync, readFileSync } from 'node:fs';

const lock = 'package-lock.json';
const installed = 'node_modules/.installed-lock.json';
if (!existsSync(installed) || !readFileSync(lock).equals(readFileSync(installed))) {
  console.log('Installing packages, about a minute');
  execSync('npm ci --ignore-scripts', { stdio: 'inherit' });
  copyFileSync(lock, installed);
}
