import { ChevronDown } from 'lucide-react';
import { useRef, useState } from 'react';
import { CAPTION_ANIMATIONS } from '#shared/project/captions/caption-animations.ts';
import { motionPatch } from '#ui/editor/looks/caption-presets.ts';
import { setDesign, useDesign } from '#ui/editor/looks/edit-look.ts';
import { CAPTION_LOOK_TEXTS, MOTION_NAMES } from '#ui/editor/looks/ko-looks.ts';
import { LookGrid } from '#ui/editor/looks/look-grid.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Popover } from '#ui/kit/popups/popup.tsx';
import styles from './caption.module.css';
import { CaptionPresetSample } from './caption-preset-sample.tsx';

const CARDS = CAPTION_ANIMATIONS.map((id) => ({ id, name: MOTION_NAMES[id] }));

export function MotionPick() {
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const design = useDesign();
  const { captionAnimation = 'none', captionColor } = design;
  const current = CARDS.find(({ id }) => id === captionAnimation) ?? CARDS[0]!;
  return (
    <>
      <Button
        ref={button}
        className={styles.motion}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {current.name}
        <ChevronDown size={14} />
      </Button>
      {isOpen && (
        <Popover anchor={button} label={CAPTION_LOOK_TEXTS.motion} onClose={() => setOpen(false)}>
          <div className={styles.motions}>
            <LookGrid
              label={CAPTION_LOOK_TEXTS.motion}
              cards={CARDS}
              activeId={current.id}
              aspect={16 / 9}
              columns={3}
              picture={(id) => <CaptionPresetSample animation={id} color={captionColor} design={design} />}
              onPick={(id) => setDesign(motionPatch(design, id))}
            />
          </div>
        </Popover>
      )}
    </>
  );
}
