/** Tells in which styles an emoji exists. The bits are added up. */
export const STYLE_BITS = { '2d': 1, '3d': 2, anim: 4 } as const;
