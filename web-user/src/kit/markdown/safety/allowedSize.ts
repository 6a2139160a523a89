const SIZE = /^(-?)(\d+(?:\.\d+)?|\.\d+)\s*(px|%|em|rem)?$/i;
const MATH_SPACE = /^(?:negative)?(?:very){0,2}(?:thin|thick|medium)mathspace$/i;
const LIMITS = { px: 800, '%': 100, em: 4, rem: 4 };

/** Whether an element in a reply may have this width or height: never enough to cover the page. */
export function isAllowedSize(value: string, tag: string): boolean {
  const size = value.trim();
  const isSpace = tag === 'mspace';
  if (isSpace && MATH_SPACE.test(size)) return true;

  const [, minus, number, unit = 'px'] = SIZE.exec(size) ?? [];
  if (number === undefined) return false;
  const key = unit.toLowerCase() as keyof typeof LIMITS;
  if (minus && !(isSpace && key.endsWith('em'))) return false;
  return Number(number) <= LIMITS[key];
}
