import { NARROW_QUERY } from './web-user/src/kit/ui/narrowQuery.ts';

/** Style sheets name it as browsers will one day allow it: `@media (--narrow)`. */
const narrowWindows = {
  postcssPlugin: 'narrow-windows',
  AtRule: {
    media(rule) {
      if (rule.params.includes('(--narrow)')) {
        rule.params = rule.params.replace('(--narrow)', NARROW_QUERY);
      }
    },
  },
};

export default { plugins: [narrowWindows] };
