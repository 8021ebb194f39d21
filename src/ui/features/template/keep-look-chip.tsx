import { Check } from 'lucide-react';
import { useState } from 'react';
import type { KeptLook } from '#projects/keep-rules.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Design } from '#shared/project/project-types.ts';
import { KEEP_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { LookRow } from '#ui/editor/looks/look-row.tsx';
import { editor } from '#ui/editor/project/editor-store.ts';
import { designOfKept, keepableLook } from '#ui/features/kept-look/kept-look.ts';
import { useKeep } from '#ui/features/kept-look/use-keep.ts';
import { Button } from '#ui/kit/controls/button.tsx';

interface KeepLookChipProps {
  design: Design;
  refreshKey?: unknown;
  onChange?: () => void;
}

export function KeepLookChip({ design, refreshKey, onChange }: KeepLookChipProps) {
  const [kept, setKept] = useState<KeptLook | null>(null);
  const state = useKeep(refreshKey, ({ look }) => setKept(look));
  if (state === 'loading') return null;
  const current = keepableLook(design);
  const isKept = kept !== null && same(keepableLook(designOfKept(kept)), current);
  const press = async () => {
    const answer = await qxDesktop!.shorts.keep.setLook({ look: isKept ? null : current }).catch(() => null);
    if (!answer?.ok) return editor.say(KEEP_TEXTS.failed, { tone: 'fail' });
    setKept(answer.look);
    onChange?.();
  };
  return (
    <>
      <LookRow label={KEEP_TEXTS.label}>
        <Button
          icon={isKept && <Check size={15} />}
          pressed={isKept}
          off={state === 'failed' && `${KEEP_TEXTS.chip} · ${KEEP_TEXTS.unreadable}`}
          onClick={press}
        >
          {KEEP_TEXTS.chip}
        </Button>
      </LookRow>
      {kept && !isKept && <small role="status">{KEEP_TEXTS.differs}</small>}
    </>
  );
}
