const STATES = {
  ':hover': '.is-hover',
  ':active': '.is-active',
  ':focus-visible': '.is-focus',
  ':focus': '.is-focus',
};

/**
 * Lets classes stand for what the pointer and the keyboard do, so that a control can be shown in all
 * its states at once: every rule for `:hover` gets a twin for `.is-hover`.
 */
export function freezeStates(): void {
  for (const sheet of document.styleSheets) addTwins(sheet);
}

function addTwins(rules: CSSStyleSheet | CSSGroupingRule): void {
  for (let index = rules.cssRules.length - 1; index >= 0; index -= 1) {
    const rule = rules.cssRules[index];
    if (rule instanceof CSSStyleRule) {
      const twin = frozen(rule.selectorText);
      // Right behind the rule itself, so that the order of the rules stays what it is.
      if (twin) rules.insertRule(rule.cssText.replace(rule.selectorText, twin), index + 1);
    } else if (rule instanceof CSSGroupingRule) {
      addTwins(rule);
    }
  }
}

function frozen(selector: string): string | undefined {
  if (selector.includes('.is-')) return undefined;
  let twin = selector;
  for (const [state, name] of Object.entries(STATES)) twin = twin.replaceAll(state, name);
  return twin === selector ? undefined : twin;
}
