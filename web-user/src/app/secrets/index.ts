// What several screens say of secrets and variables. Their values are written in the settings.

export { isSecret, listSecrets, type SecretScope } from './secrets.ts';
export { tooCommonNote, tooCommonText } from './tooCommonNote.ts';
export { SecretKindBadge, secretKindTexts } from './SecretKindBadge.tsx';
