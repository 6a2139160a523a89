/** The longest model id that may be typed. */
export const MODEL_NAME_MAX = 128;
/** The most models that one key may have. */
export const KEY_MODELS_MAX = 200;

/** The models of a key while the user chooses them. */
export interface ModelSelection {
  /** In the user's order. */
  chosen: readonly string[];
  /** Typed by the user: the provider doesn't list them. */
  typed: readonly string[];
  /** Recommendations no longer replace what is chosen. */
  isTouched: boolean;
  /** The search, from which an id can be added too. */
  query: string;
  /** Why the last one wasn't added. */
  refusal?: 'tooMany' | 'tooLong';
}

export const NO_SELECTION: ModelSelection = { chosen: [], typed: [], isTouched: false, query: '' };

export function toggleModel(selection: ModelSelection, model: string): ModelSelection {
  const { chosen, refusal: _old, ...rest } = selection;
  if (chosen.includes(model)) {
    return { ...rest, isTouched: true, chosen: chosen.filter((one) => one !== model) };
  }
  if (chosen.length >= KEY_MODELS_MAX) return { ...selection, refusal: 'tooMany' };
  return { ...rest, isTouched: true, chosen: [...chosen, model] };
}

/** Takes over what a key is best used with, unless the user has chosen already. */
export function recommendModels(
  selection: ModelSelection,
  models: readonly string[],
): ModelSelection {
  return selection.isTouched ? selection : { ...selection, chosen: models };
}

export function searchModels(selection: ModelSelection, query: string): ModelSelection {
  return { ...selection, query, refusal: undefined };
}

/** Chooses what stands in the search. A known id is taken as it is written there. */
export function addTypedModel(
  selection: ModelSelection,
  listed: readonly string[],
): ModelSelection {
  const { chosen, typed, query } = selection;
  const text = query.trim();
  if (!text) return selection;
  if (text.length > MODEL_NAME_MAX) return { ...selection, refusal: 'tooLong' };

  const known = knownModel(text, selection, listed);
  const model = known ?? text;
  const isChosen = chosen.includes(model);
  if (!isChosen && chosen.length >= KEY_MODELS_MAX) return { ...selection, refusal: 'tooMany' };
  return {
    chosen: isChosen ? chosen : [...chosen, model],
    typed: known === undefined ? [...typed, text] : typed,
    isTouched: true,
    query: '',
  };
}

function knownModel(
  text: string,
  { typed, chosen }: ModelSelection,
  listed: readonly string[],
): string | undefined {
  const wanted = text.toLowerCase();
  const isWanted = (model: string) => model.toLowerCase() === wanted;
  return listed.find(isWanted) ?? typed.find(isWanted) ?? chosen.find(isWanted);
}

export interface ModelRowsInput {
  selection: ModelSelection;
  listed: readonly string[];
  recommended: readonly string[];
  /** What the key had before. It stays in view when it is taken out. */
  initial: readonly string[];
}

/** What there is to tick, narrowed down by the search, and what could be added from it. */
export function modelRows({ selection, listed, recommended, initial }: ModelRowsInput): {
  rows: string[];
  addable: string;
} {
  const { chosen, typed, query } = selection;
  const text = query.trim();
  const wanted = text.toLowerCase();
  const all = new Set([...recommended, ...typed, ...initial, ...listed, ...chosen]);
  return {
    rows: [...all].filter((model) => model.toLowerCase().includes(wanted)),
    addable: text && knownModel(text, selection, listed) === undefined ? text : '',
  };
}
