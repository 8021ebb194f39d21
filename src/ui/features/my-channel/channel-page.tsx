import { Tabs } from '#ui/kit/panel.tsx';
import { Slot } from '#ui/places/placed.tsx';
import styles from './channel.module.css';

export function ChannelPage() {
  return (
    <div className={styles.screen}>
      <h1>내 채널</h1>
      <Tabs label="내 채널" value="watch" tabs={[{ value: 'watch', label: '새 영상' }]} onChange={() => {}} />
      <Slot name="my-channel" props={{ input: '', analysed: null }} />
    </div>
  );
}
