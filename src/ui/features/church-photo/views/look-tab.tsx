/*
 * Lets the user choose the template, the palette and the aspect, with a drawn sample of every
 * template that uses one of his own photos. LookTab reads the present choices from the work's
 * store and sends new ones back through the work, and the changed store values reach the samples
 * as props. Each Sample makes a small plan of its own and has it drawn into an element that React
 * leaves empty, so it must also destroy that stage itself.
 */
import { useEffect, useRef } from 'react';
import { emptyContent } from '#church/photo-stage/plan/photo-content.ts';
import type { PageLook } from '#church/photo-stage/plan/photo-look.ts';
import type { StageAspect } from '#church/photo-stage/plan/stage-plan.ts';
import { PHOTO_TEMPLATES, type PhotoTemplate, templateOf } from '#church/photo-stage/plan/templates.ts';
import { makePlan } from '#church/photo-stage/planner/make-plan.ts';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { restingMoment, showPreview } from '../flow/show-preview.ts';
import type { Work } from '../flow/work.ts';
import { ASPECT_CHOICES, LOOK } from '../ko-photo.ts';
import styles from './work.module.css';

interface SampleProps {
  template: PhotoTemplate;
  look: PageLook | undefined;
  aspect: StageAspect;
  palette: number;
}

function Sample({ template: { theme, label }, look, aspect, palette }: SampleProps) {
  const box = useRef<HTMLSpanElement>(null);
  // Redraws when one of the listed values changes, so editing a caption or a title needn't draw
  // every sample again.
  useEffect(() => {
    // Before any photo is there, the plan is made without media, and the template's label still
    // serves as the title.
    const looks = look ? [look] : [];
    const media = looks.map(({ file, kind }) => ({ id: file, kind }));
    const content = { ...emptyContent(1), title: label, media, aspect, palette };
    const plan = makePlan({ looks, content, theme, music: null });
    // A scene with media shows more of the template, so it is preferred. Without media none
    // matches and the first scene is taken, which requires that a plan has at least one.
    const scene = plan.scenes.find((each) => each.media.length > 0) ?? plan.scenes[0]!;
    // When the sample can't be drawn, the card keeps its paper colour, and the large preview shows the error.
    const shown = showPreview(box.current!, plan, looks, restingMoment(scene)).catch(() => null);
    // Drawing is asynchronous, so the card can be gone before its stage exists. Waiting for the
    // promise here destroys a late stage as well, and a failed one has become null and needs
    // nothing.
    return () => void shown.then((stage) => stage?.destroy());
  }, [theme, label, look, aspect, palette]);
  // The inert attribute keeps the drawn content out of the tab order and lets clicks reach the
  // button around it. The palette has to be a valid place in this theme's list.
  return <span ref={box} inert style={{ background: theme.palettes[palette]!.paper }} />;
}

export function LookTab({ work }: { work: Work }) {
  const chosen = useStore(work.store, ({ templateId }) => templateOf(templateId));
  const aspect = useStore(work.store, ({ content }) => content.aspect);
  const palette = useStore(work.store, ({ content }) => content.palette);
  // Takes the first photo, or the first item when there are only clips: clip A, photo B, photo C
  // gives B. An empty film gives undefined, and the samples are drawn without a picture.
  const look = useStore(work.store, ({ looks, content }) => {
    const cell = content.media.find(({ kind }) => kind === 'photo') ?? content.media[0];
    return looks.find(({ file }) => file === cell?.id);
  });
  // The stored palette is a place in the chosen template's list, which may mean nothing in another
  // one, so the other samples use their first palette. The chosen template is recognised by
  // identity, so templateOf has to return the very objects of PHOTO_TEMPLATES. Segmented works
  // with strings, hence the conversion of the palette's place in both directions.
  return (
    <>
      <PanelSection title={LOOK.template}>
        <div className={styles.templates} data-aspect={aspect}>
          {PHOTO_TEMPLATES.map((template) => (
            <button
              key={template.id}
              type="button"
              aria-label={template.label}
              aria-pressed={template === chosen}
              title={template.hint}
              onClick={() => work.chooseTemplate(template.id)}
            >
              <Sample
                template={template}
                look={look}
                aspect={aspect}
                palette={template === chosen ? palette : 0}
              />
              {template.label}
            </button>
          ))}
        </div>
        <p className={styles.note}>{chosen.hint}</p>
      </PanelSection>
      <PanelSection title={LOOK.palette}>
        <Segmented
          label={LOOK.palette}
          value={String(palette)}
          choices={chosen.theme.palettes.map(({ label, paper, accent }, place) => ({
            value: String(place),
            label,
            icon: <i className={styles.swatch} style={{ background: paper, borderColor: accent }} />,
          }))}
          onChange={(place) => work.edit({ palette: Number(place) })}
        />
      </PanelSection>
      <PanelSection title={LOOK.aspect}>
        <Segmented
          label={LOOK.aspect}
          value={aspect}
          choices={ASPECT_CHOICES}
          onChange={(next) => work.edit({ aspect: next })}
        />
      </PanelSection>
    </>
  );
}
