import { definePlatform, mount, openUnreleasedFeatures } from './index.ts';

// The browser version: the service that serves this page also signs in and answers.
openUnreleasedFeatures();
const root = document.getElementById('root');
if (root) mount(root, { platform: definePlatform() });
