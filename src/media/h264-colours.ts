/**
 * Some phones record H.264 with an incomplete description of its colours. Browsers then ignore all of it, and show a
 * video of full range too harshly. Here the description is completed for the page. The file stays as it is.
 */
import type { FilePatch } from '#kit/patched-read.ts';
import { h264HeadOf } from './mp4-boxes.ts';

const UNSPECIFIED = 2;
const BT709 = 1;
/** These profiles also tell the kind of chroma and the scaling lists. */
const HIGH_PROFILES = [44, 83, 86, 100, 110, 118, 122, 128, 134, 135, 138, 139, 244];
const OWN_ASPECT = 255;
/** Where the first set of parameters begins in the description of a stream. Its length stands before it. */
const FIRST_SET = 8;

/** Returns null for a video whose colours a browser understands, and for other kinds of files. */
export async function playedColoursOf(path: string): Promise<FilePatch | null> {
  const head = await h264HeadOf(path);
  if (!head || head.bytes.length < FIRST_SET) return null;
  const length = head.bytes.readUInt16BE(FIRST_SET - 2);
  const bytes = head.bytes.subarray(FIRST_SET, FIRST_SET + length);
  return completeColours(bytes) ? { offset: head.offset + FIRST_SET, bytes } : null;
}

/** Changes a set of parameters in place. Returns whether its colours were incomplete. */
function completeColours(set: Buffer): boolean {
  const bits = createBits(set);
  if (!seekColours(bits)) return false;
  const start = bits.at();
  const [primaries, transfer, matrix] = [bits.read(8), bits.read(8), bits.read(8)];
  const missing = [primaries, transfer, matrix].filter((value) => value === UNSPECIFIED).length;
  // A matrix of 0 stands for pictures that are stored as red, green and blue.
  if (missing === 0 || missing === 3 || matrix === 0) return false;
  // Without a matrix, the two others are removed. A browser guesses the colours when nothing is specified.
  const isGuessed = matrix === UNSPECIFIED;
  bits.write(start, isGuessed ? UNSPECIFIED : primaries === UNSPECIFIED ? BT709 : primaries);
  bits.write(start + 8, isGuessed ? UNSPECIFIED : transfer === UNSPECIFIED ? BT709 : transfer);
  return true;
}

type Bits = ReturnType<typeof createBits>;

/** Reads a set of parameters bit by bit. Reading past its end gives zeros. */
function createBits(set: Buffer) {
  // After two zero bytes, a 3 is inserted that doesn't belong to the content.
  const places = [...set.keys()].filter((at) => !(set[at] === 3 && set[at - 1] === 0 && set[at - 2] === 0));
  let next = 0;
  const bitAt = (bit: number) => ((set[places[bit >> 3] ?? set.length] ?? 0) >> (7 - (bit & 7))) & 1;
  const read = (count: number) => {
    let value = 0;
    for (let each = 0; each < count; each++) value = value * 2 + bitAt(next++);
    return value;
  };
  /** Reads a number of variable length, which begins with as many zeros as it has further bits. */
  const number = () => {
    let zeros = 0;
    while (zeros < 32 && read(1) === 0) zeros++;
    return 2 ** zeros - 1 + read(zeros);
  };
  return {
    at: () => next,
    isPastEnd: () => next > places.length * 8,
    read,
    number,
    signed() {
      const value = number();
      return value % 2 ? (value + 1) / 2 : -value / 2;
    },
    write(at: number, byte: number) {
      for (let bit = 0; bit < 8; bit++) {
        const place = places[(at + bit) >> 3]!;
        const mask = 1 << (7 - ((at + bit) & 7));
        set[place] = (byte >> (7 - bit)) & 1 ? set[place]! | mask : set[place]! & ~mask;
      }
    },
  };
}

/** Reads up to the colours. Returns false when the set doesn't describe any. */
function seekColours({ read, number, signed, isPastEnd }: Bits): boolean {
  const numbers = (count: number) => {
    for (let each = 0; each < count; each++) number();
  };
  read(8);
  const profile = read(8);
  read(16);
  number();
  if (HIGH_PROFILES.includes(profile)) {
    const chroma = number();
    if (chroma === 3) read(1);
    numbers(2);
    read(1);
    const lists = read(1) * (chroma === 3 ? 12 : 8);
    for (let list = 0; list < lists; list++) {
      const isOwn = read(1);
      if (isOwn) scalingList(list < 6 ? 16 : 64);
    }
  }
  number();
  const order = number();
  if (order === 0) number();
  if (order === 1) {
    read(1);
    numbers(2);
    numbers(Math.min(255, number()));
  }
  number();
  read(1);
  numbers(2);
  if (!read(1)) read(1);
  read(1);
  if (read(1)) numbers(4);
  if (!read(1)) return false;
  if (read(1) && read(8) === OWN_ASPECT) read(32);
  if (read(1)) read(1);
  if (!read(1)) return false;
  read(4);
  return read(1) === 1 && !isPastEnd();

  function scalingList(size: number): void {
    let last = 8;
    for (let each = 0; each < size && last !== 0; each++) last = (last + signed() + 256) % 256;
  }
}
