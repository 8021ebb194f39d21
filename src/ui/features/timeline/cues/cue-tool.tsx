/*
 * Shows a button that opens and closes the panel for a caption's pieces in a popover. The button
 * runs the shared `editCues` control, and this component provides the action behind it, so both
 * ends meet in the action registry. One state holds the caption's id and also tells whether the
 * popover is open.
 */
import { Scissors } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { actions, useControl } from '#ui/editor/controls/workspace-actions.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { placeAbove } from '#ui/kit/popups/place-above.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { Placed } from '#ui/places/placed.tsx';
import { captionToSplit } from '../timeline-controls.ts';

/**
 * Imported on demand, so the panel's code isn't loaded with the button.
 */
const panel = async () => (await import('./cue-panel.tsx')).CuePanel;

/** A button in the header of the captions' lane. */
export function CueTool() {
  const { name, title, why, run } = useControl('editCues');
  const [captionId, setCaptionId] = useState<string | null>(null);
  const button = useRef<HTMLButtonElement>(null);
  useEffect(
    () =>
      actions.provide({
        // Reads the state through the updater, because the effect runs once and would otherwise
        // keep the first value. The caption is settled on opening, and the popover stays closed if
        // there is none to split.
        editCues: () => setCaptionId((open) => (open ? null : captionToSplit(actions.facts()))),
      }),
    [],
  );
  return (
    <>
      <IconButton
        ref={button}
        icon={<Scissors size={12} />}
        label={name}
        title={title}
        off={why}
        onClick={run}
      />
      {captionId && (
        <Popover anchor={button} label={name} place={placeAbove} onClose={() => setCaptionId(null)}>
          <Placed id="cues" view={panel} props={{ captionId, heading: name }} failure="line" />
        </Popover>
      )}
    </>
  );
}
