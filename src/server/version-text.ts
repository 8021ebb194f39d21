/** Compares versions such as "1.4.0", "1.4.0-beta.2" or "1.4.0+7" by the rules of semantic versioning. */
const MAX_VERSION_LENGTH = 64;

const NUMBER = '(?:0|[1-9]\\d*)';
const IDENTIFIER = `(?:${NUMBER}|\\d*[A-Za-z-][0-9A-Za-z-]*)`;
const BUILD = '[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*';
const VERSION = new RegExp(
  `^(${NUMBER}(?:\\.${NUMBER}){2})(?:-(${IDENTIFIER}(?:\\.${IDENTIFIER})*))?(?:\\+${BUILD})?$`,
);

export function isVersion(value: unknown): value is string {
  return typeof value === 'string' && value.length <= MAX_VERSION_LENGTH && VERSION.test(value);
}

/** Splits a version. An invalid one counts as the lowest. The part after "+" is ignored. */
function partsOf(text: unknown): { release: string[]; preview: string[] } {
  const [, release = '0.0.0', preview] = (isVersion(text) && VERSION.exec(text)) || [];
  return { release: release.split('.'), preview: preview?.split('.') ?? [] };
}

function compareIdentifiers(one: string, other: string): -1 | 0 | 1 {
  const isNumber = /^\d+$/.test(one);
  if (isNumber !== /^\d+$/.test(other)) return isNumber ? -1 : 1;
  // Numbers have no leading zeros, so the longer one is larger. This works for any number of digits.
  if (isNumber && one.length !== other.length) return one.length < other.length ? -1 : 1;
  if (one === other) return 0;
  return one < other ? -1 : 1;
}

function compareLists(one: readonly string[], other: readonly string[]): -1 | 0 | 1 {
  for (const [place, identifier] of one.entries()) {
    const match = other[place];
    const order = match === undefined ? 1 : compareIdentifiers(identifier, match);
    if (order !== 0) return order;
  }
  return one.length < other.length ? -1 : 0;
}

export function compareVersions(a: unknown, b: unknown): -1 | 0 | 1 {
  const [one, other] = [partsOf(a), partsOf(b)];
  const order = compareLists(one.release, other.release);
  if (order !== 0) return order;
  // A preview counts as older than its release.
  const isOneFinal = one.preview.length === 0;
  if (isOneFinal !== (other.preview.length === 0)) return isOneFinal ? 1 : -1;
  return compareLists(one.preview, other.preview);
}
