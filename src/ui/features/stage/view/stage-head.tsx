import { ZoomIn, ZoomOut } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { ASPECTS, type Aspect } from '#shared/project/project-types.ts';
import { ASPECT_NAMES } from '#ui/editor/controls/ko-editor.ts';
import { useControl } from '#ui/editor/controls/workspace-actions.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Select } from '#ui/kit/controls/fields.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { aspectTip, stageZoomTip, VIEW_TEXTS } from './ko-view.ts';
import { stageZoom } from './stage-zoom.ts';
import styles from './view.module.css';

const CHOICES = ASPECTS.map((value) => ({ value, label: `${value} ${ASPECT_NAMES[value]}` }));

interface StageHeadProps {
  aspect: Aspect;
  onAspect: (aspect: Aspect) => void;
  children: ReactNode;
}

/** The row above the stage. The formats are buttons if there is room for them, otherwise a list. */
export function StageHead({ aspect, onAspect, children }: StageHeadProps) {
  const room = useRef<HTMLDivElement>(null);
  const group = useRef<HTMLFieldSetElement>(null);
  /** The buttons' width, remembered while the list replaces them. */
  const groupWidth = useRef(0);
  const [fits, setFits] = useState(true);
  useLayoutEffect(() => {
    const measure = () => {
      if (group.current) groupWidth.current = group.current.offsetWidth;
      setFits(groupWidth.current <= room.current!.clientWidth);
    };
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(room.current!);
    if (fits) sizes.observe(group.current!);
    return () => sizes.disconnect();
  }, [fits]);
  return (
    <div className={styles.head} data-stage-head>
      <div ref={room} className={styles.aspects}>
        {fits ? (
          <fieldset ref={group} aria-label={VIEW_TEXTS.aspect}>
            {ASPECTS.map((each) => (
              <Button
                key={each}
                kind="quiet"
                title={aspectTip(each)}
                pressed={each === aspect}
                onClick={() => onAspect(each)}
              >
                {each}
              </Button>
            ))}
          </fieldset>
        ) : (
          <Select label={VIEW_TEXTS.aspect} value={aspect} choices={CHOICES} onChange={onAspect} />
        )}
      </div>
      <div className={styles.controls}>{children}</div>
    </div>
  );
}

export function ZoomControls() {
  const percent = useStore(stageZoom, ({ zoom }) => Math.round(100 * zoom));
  const smaller = useControl('stageZoomOut');
  const larger = useControl('stageZoomIn');
  const fit = useControl('stageZoomFit');
  const tip = stageZoomTip([larger.key, smaller.key, fit.key]);
  return (
    <>
      <IconButton
        icon={<ZoomOut size={15} />}
        label={smaller.title}
        off={smaller.why}
        onClick={smaller.run}
      />
      <Button kind="quiet" className={styles.percent} aria-label={fit.title} title={tip} onClick={fit.run}>
        {percent}%
      </Button>
      <IconButton icon={<ZoomIn size={15} />} label={larger.title} off={larger.why} onClick={larger.run} />
    </>
  );
}
