/** Refuses the computer's own clock, read by `Date.now` or by `new Date()`. */
const noRawClock = {
  create(context) {
    const refuse = (node) =>
      context.report({
        node,
        message:
          'Use `serviceNow`, to measure a wait `performance.now`, and `computerNow` only for what this computer has noted.',
      });
    return {
      'MemberExpression[object.name="Date"][property.name="now"]': refuse,
      'NewExpression[callee.name="Date"][arguments.length=0]': refuse,
    };
  },
};

export default { meta: { name: 'clocks' }, rules: { 'no-raw-clock': noRawClock } };
