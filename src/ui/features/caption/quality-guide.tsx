import { useState } from 'react';
import { GUIDE_TEXTS } from '#ui/editor/looks/ko-looks.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import styles from './caption.module.css';
import {
  type GuideGrade,
  guideFixes,
  guideSummary,
  QUALITY_AXES,
  type QualityGuide,
} from './caption-guide.ts';

const RADAR_SIZE = 28;
const REACH: Record<GuideGrade, number> = { good: 1, fair: 0.62, poor: 0.3 };

/** Draws one corner for each quality, beginning at the top. */
function polygon(reachOf: (place: number) => number): string {
  const middle = RADAR_SIZE / 2;
  return QUALITY_AXES.map((_, place) => {
    const angle = (2 * Math.PI * place) / QUALITY_AXES.length - Math.PI / 2;
    const reach = middle * reachOf(place);
    return `${(middle + reach * Math.cos(angle)).toFixed(1)},${(middle + reach * Math.sin(angle)).toFixed(1)}`;
  }).join(' ');
}

const FRAME = polygon(() => 1);

export function QualityGuideLine({ guide }: { guide: QualityGuide }) {
  const [isOpen, setOpen] = useState(false);
  const fixes = guideFixes(guide);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend of its own
    <div className={styles.guide} role="group" aria-label={GUIDE_TEXTS.name}>
      <div className={styles.guideHead}>
        <svg
          width={RADAR_SIZE}
          height={RADAR_SIZE}
          viewBox={`-1 -1 ${RADAR_SIZE + 2} ${RADAR_SIZE + 2}`}
          focusable="false"
          aria-hidden="true"
        >
          <polygon className={styles.radarFrame} points={FRAME} />
          <polygon
            className={styles.radarShape}
            points={polygon((place) => REACH[guide[QUALITY_AXES[place]!].grade])}
          />
        </svg>
        <p>
          {guideSummary(guide)
            .split(' · ')
            .map((part, place) => (
              <span key={part}>
                {place > 0 && ' · '}
                <span>{part}</span>
              </span>
            ))}
        </p>
        {fixes.length > 0 && (
          <Button
            kind="quiet"
            aria-expanded={isOpen}
            onClick={(event) => {
              event.stopPropagation();
              setOpen(!isOpen);
            }}
          >
            {isOpen ? GUIDE_TEXTS.hide : GUIDE_TEXTS.show}
          </Button>
        )}
      </div>
      {isOpen && fixes.length > 0 && (
        <ul className={styles.fixes}>
          {fixes.map(({ axis, text }) => (
            <li key={axis} data-axis={axis}>
              {text}
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}

export function QualityGuideBar({ guide }: { guide: QualityGuide }) {
  return (
    <ol className={styles.guideBar}>
      {QUALITY_AXES.map((axis) => {
        const { grade } = guide[axis];
        return (
          <li key={axis} data-axis={axis} data-tone={grade}>
            <span>{GUIDE_TEXTS.axes[axis]}</span>
            {GUIDE_TEXTS.grades[grade]}
          </li>
        );
      })}
    </ol>
  );
}
