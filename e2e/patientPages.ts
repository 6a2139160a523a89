import { chromium, type BrowserContext } from 'playwright';
import { PATIENCE_MS } from '../tools/patientWaits.ts';

// Pages wait as patiently as the tests themselves.
const bePatient = (context: BrowserContext) => context.setDefaultTimeout(PATIENCE_MS);

const launch = chromium.launch.bind(chromium);
chromium.launch = async (options) => (await launch(options)).on('context', bePatient);

const launchPersistentContext = chromium.launchPersistentContext.bind(chromium);
chromium.launchPersistentContext = async (folder, options) => {
  const context = await launchPersistentContext(folder, options);
  bePatient(context);
  return context;
};
