import { useControl } from '#ui/editor/controls/workspace-actions.ts';
import { Button } from '#ui/kit/controls/button.tsx';

/** Opens the field on the stage in which the user writes a caption for the current moment. */
export function WriteCaption() {
  const { name, title, why, run } = useControl('addCaption');
  return (
    <Button off={why} title={title} onClick={run}>
      {name}
    </Button>
  );
}
