// Adding a source of models from wherever one is missing.

export { handleNewSources, NewSourceHost } from './NewSourceHost.tsx';
