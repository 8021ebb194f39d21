const ID = /^[A-Za-z0-9_-]{1,64}$/;

/** Ids become folder names, so any text that isn't a plain id is refused. */
export function isValidId(value: unknown): value is string {
  return typeof value === 'string' && ID.test(value);
}

/**
 * Makes the ids of all that a result adds to a project. The window may close after the project is saved, and before it is
 * noted that the result has come. It then comes once more with the same ids, and nothing is added whose id is there.
 */
export function idsFrom(resultId: string): () => string {
  let count = 0;
  return () => {
    count += 1;
    return `${resultId}-${count}`;
  };
}
