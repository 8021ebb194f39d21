const mixed = (lane: number, shift: number, factor: number) => Math.imul(lane ^ (lane >>> shift), factor);

/** A short hash of a text: its length and two 32-bit values, in base 36. */
export function nameHash(text: string): string {
  let [one, two] = [0xdeadbeef, 0x41c6ce57];
  for (let at = 0; at < text.length; at += 1) {
    one = Math.imul(one ^ text.charCodeAt(at), 0x9e3779b1);
    two = Math.imul(two ^ text.charCodeAt(at), 0x5f356495);
  }
  one = mixed(one, 16, 0x85ebca6b) ^ mixed(two, 13, 0xc2b2ae35);
  two = mixed(two, 16, 0x85ebca6b) ^ mixed(one, 13, 0xc2b2ae35);
  return [text.length, one >>> 0, two >>> 0].map((part) => part.toString(36)).join('.');
}
