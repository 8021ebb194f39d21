import { ArrowRight, X } from 'lucide-react';
import { Button, IconButton } from './button.tsx';
import { Segmented } from './fields.tsx';
import { KIT } from './ko-kit.ts';
import styles from './page-example.module.css';

interface ExampleSide {
  name: string;
  pictures: readonly string[];
  tall?: boolean;
}

export interface ExampleChip {
  id: string;
  name: string;
  before: ExampleSide;
  after: ExampleSide;
  line: string;
  credit: string;
}

interface PageExampleProps {
  chips: readonly ExampleChip[];
  /** An unknown chip id shows the first example. */
  chipId: string;
  onPick: (chipId: string) => void;
  onTry: (chipId: string) => void;
  onClose: () => void;
}

function Side({ name, pictures, tall }: ExampleSide) {
  return (
    <figure className={styles.side} data-tall={tall || undefined}>
      <div>
        {pictures.map((src) => (
          <img key={src} src={src} alt="" draggable={false} />
        ))}
      </div>
      <figcaption>{name}</figcaption>
    </figure>
  );
}

export function PageExample({ chips, chipId, onPick, onTry, onClose }: PageExampleProps) {
  const chip = chips.find((each) => each.id === chipId) ?? chips[0];
  if (!chip) return null;
  const choices = chips.map(({ id: value, name }) => ({ value, label: name }));
  return (
    <div className={styles.example}>
      <div className={styles.shown}>
        <Segmented label={KIT.example} value={chip.id} choices={choices} onChange={onPick} />
        <div key={chip.id} className={styles.sides}>
          <Side {...chip.before} />
          <ArrowRight size={18} aria-hidden />
          <Side {...chip.after} />
        </div>
      </div>
      <div className={styles.words}>
        <p>{chip.line}</p>
        <small>{chip.credit}</small>
        <Button onClick={() => onTry(chip.id)}>{KIT.tryExample}</Button>
      </div>
      <IconButton icon={<X size={16} />} label={KIT.closeExample} onClick={onClose} />
    </div>
  );
}
