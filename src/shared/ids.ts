const ID = /^[A-Za-z0-9_-]{1,64}$/;

/** Ids become folder names, so any text that isn't a plain id is refused. */
export function isValidId(value: unknown): value is string {
  return typeof value === 'string' && ID.test(value);
}
