import { useEffect, useState } from 'react';
import type { MyStyle, StyleKind } from '#projects/keep-rules.ts';
import type { KeepView } from '#projects/keep-store.ts';
import type { FailedAnswer } from '#shared/answer.ts';
import { newId } from '#shared/project/project-types.ts';
import { nextStyleName } from './style-looks.ts';

/** The user's saved looks of one kind. `add` and `remove` return whether the core has done it. */
export function useMyStyles(kind: StyleKind) {
  const keep = globalThis.qxDesktop?.shorts.keep;
  const [kept, setKept] = useState<KeepView | null>(null);
  const take = async (asked: Promise<KeepView | FailedAnswer> | undefined) => {
    const answer = await asked?.catch(() => null);
    if (answer?.ok) setKept(answer);
    return answer?.ok === true;
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: one answer holds both kinds
  useEffect(() => void take(keep?.get()), []);
  const styles = kept?.[`${kind}Styles`] ?? [];
  return {
    styles,
    ready: keep !== undefined,
    add(look: MyStyle['look'], thumb: string | null) {
      const style = { id: newId(), name: nextStyleName(styles), look, ...(thumb && { thumb }) };
      return take(keep?.addStyle({ kind, style }));
    },
    remove: (id: string) => take(keep?.removeStyle({ kind, id })),
  };
}
