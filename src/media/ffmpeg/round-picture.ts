import { decimalText } from '#shared/numbers.ts';

/** Returns the filters that cut the centre of a picture to a circle. */
export function roundPicture(side: number): string {
  const half = decimalText(side / 2);
  const inside = `lt((X-${half})*(X-${half})+(Y-${half})*(Y-${half}),${decimalText((side / 2) ** 2)})`;
  return [
    `scale=${side}:${side}:force_original_aspect_ratio=increase`,
    `crop=${side}:${side}`,
    'format=rgba',
    `geq=r='r(X,Y)':g='g(X,Y)':b='b(X,Y)':a='if(${inside},alpha(X,Y),0)'`,
  ].join(',');
}
