// Projects that are on the user's computers, and not yet in the workspace.

export { ProjectDiscoverySection } from './ProjectDiscoverySection.tsx';
