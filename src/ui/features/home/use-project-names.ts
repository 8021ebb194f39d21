import { useEffect, useState } from 'react';

/** Unknown ids get an empty name, so that they aren't requested again. */
export function useProjectNames(ids: readonly string[]): ReadonlyMap<string, string> {
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  const unnamed = ids.filter((id) => !names.has(id)).join();
  useEffect(() => {
    if (!unnamed) return;
    let isCurrent = true;
    qxDesktop!.project.list().then(
      (rows) => {
        const read = unnamed.split(',').map((id) => {
          const row = rows.find((each) => each.id === id);
          return [id, row?.name || row?.sourceTitle || row?.sourceName || ''] as const;
        });
        if (isCurrent) setNames((known) => new Map([...known, ...read]));
      },
      () => {},
    );
    return () => {
      isCurrent = false;
    };
  }, [unnamed]);
  return names;
}
