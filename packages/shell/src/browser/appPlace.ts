import { homedir } from 'node:os';
import path from 'node:path';

/** The app's name, and the folder of its data. The host may change both until anything uses them. */
export interface AppPlace {
  name: string;
  userData: string;
  /** From now on they stay. */
  fix: () => void;
}

export function createAppPlace(firstName: string): AppPlace {
  let name = firstName;
  let userData = path.join(appDataFolder(), firstName);
  let isFixed = false;

  function assertNotFixed(): void {
    if (isFixed) throw new Error('The app has its name and folder already.');
  }

  return {
    get name() {
      return name;
    },
    set name(next) {
      assertNotFixed();
      name = next;
    },
    get userData() {
      return userData;
    },
    set userData(folder) {
      assertNotFixed();
      userData = folder;
    },
    fix() {
      isFixed = true;
    },
  };
}

export function appDataFolder(): string {
  switch (process.platform) {
    case 'darwin':
      return path.join(homedir(), 'Library/Application Support');
    case 'win32':
      return process.env.APPDATA ?? path.join(homedir(), 'AppData/Roaming');
    default:
      return process.env.XDG_CONFIG_HOME ?? path.join(homedir(), '.config');
  }
}
