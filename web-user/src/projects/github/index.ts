// The user's GitHub repositories, as far as the service may see them.

export { ConnectGithubPrompt } from './ConnectGithubPrompt.tsx';
export { useGithubGrants, type GithubGrants } from './githubGrants.ts';
export { RepoPicker } from './RepoPicker.tsx';
