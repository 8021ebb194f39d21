// Replaces quoted parts of a request, which are the user's own text, by private-use characters while the rest is read.

const FIRST_SIGN = 0xe000;
/** Regular expression source that matches one replaced part. */
export const QUOTED = '[\\uE000-\\uEFFF]';
const SIGNS = new RegExp(QUOTED, 'g');
/** An apostrophe inside a word opens no quote. */
const QUOTES = /"[^"]+"|“[^”]+”|‘[^’]+’|「[^」]+」|『[^』]+』|<[^>]+>|\[[^\]]+\]|(?<![a-z])'.+?'(?![a-z])/gi;

/** Separates what a text quotes, without the quotation marks, from the words around it. */
export const quotesOf = (text: string) => ({
  quotes: (text.match(QUOTES) ?? []).map((span) => span.slice(1, -1)),
  around: text.replace(QUOTES, ' '),
});

export interface Held {
  text: string;
  /** Replaces further parts of `text` that match the pattern and pass the test. */
  hold(pattern: RegExp, when: (span: string) => boolean): void;
  /** Returns a part of `text` as the user typed it. */
  typed(part: string): string;
  /** Returns the same part without quotation marks. */
  bare(part: string): string;
}

export function holdQuotes(typed: string): Held {
  const spans: { typed: string; bare: string }[] = [];
  const sign = (span: string, bare: string) =>
    String.fromCharCode(FIRST_SIGN + spans.push({ typed: span, bare }) - 1);
  const back = (form: 'typed' | 'bare') => (part: string) =>
    part.replace(SIGNS, (found) => spans[found.charCodeAt(0) - FIRST_SIGN]![form]);
  const held: Held = {
    text: typed.replace(SIGNS, '').replace(QUOTES, (span) => sign(span, span.slice(1, -1))),
    hold(pattern, when) {
      held.text = held.text.replace(pattern, (span) =>
        when(span) ? sign(held.typed(span), held.bare(span)) : span,
      );
    },
    typed: back('typed'),
    bare: back('bare'),
  };
  return held;
}
