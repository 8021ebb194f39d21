import { memo } from 'react';
import { SAMPLE_IDS } from '#projects/sample-list.ts';
import type { TemplateDesign } from '#shared/project/looks/templates.ts';
import { useLookFace } from '#ui/features/kept-look/look-face.ts';
import { LookGround } from '#ui/features/kept-look/look-ground.tsx';
import { MINE } from '../ko-templates.ts';
import { nameHash } from './name-hash.ts';
import styles from './template-face.module.css';

/** Each template always has the same scene, so that similar cards are easier to distinguish. */
export const sceneOf = (id: string) =>
  `./samples/${SAMPLE_IDS[Number.parseInt(nameHash(id).split('.')[1]!, 36) % SAMPLE_IDS.length]}.jpg`;

/** Shows a look with its own fonts and colours over a sample picture, drawn by the page alone. */
export const TemplateFace = memo(function TemplateFace({
  design,
  scene,
}: {
  design: TemplateDesign;
  scene: string;
}) {
  const { ground, picture, isBlurred, fit, spot, title, caption } = useLookFace(design);
  return (
    <span
      className={styles.face}
      style={{ background: ground }}
      data-fit={fit}
      data-spot={spot}
      aria-hidden="true"
    >
      {picture && <LookGround picture={picture} className={styles.ground} />}
      {isBlurred && <img className={styles.blurred} src={scene} alt="" draggable={false} />}
      <img className={styles.scene} src={scene} alt="" draggable={false} />
      {title && (
        <span className={styles.title} style={title.block}>
          <span style={title.line1}>{MINE.sampleTitle[0]}</span>
          <br />
          <span style={title.line2}>{MINE.sampleTitle[1]}</span>
        </span>
      )}
      {caption && (
        <span className={styles.caption} style={caption.block}>
          <span style={caption.line}>{MINE.sampleCaption}</span>
        </span>
      )}
    </span>
  );
});
