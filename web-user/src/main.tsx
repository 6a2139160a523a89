import { definePlatform, mount } from './index.ts';

// The browser version: the service that serves this page also signs in and answers.
const root = document.getElementById('root');
if (root) mount(root, { platform: definePlatform() });
