/** A one-colour shape on the grid of the icons, 24 × 24. */
export interface Logo {
  paths: readonly string[];
  evenOdd: boolean;
}

/** Reads the shape out of the logo's file. */
export function logoOf(svg: string): Logo {
  return {
    paths: Array.from(svg.matchAll(/ d="([^"]+)"/g), ([, path = '']) => path),
    evenOdd: svg.includes('fill-rule="evenodd"'),
  };
}
