// Development only (npm run kit): every basic control in all its states, to look at and to try with the keyboard.
import { Eye, House, Link, Play, Scissors, Search, Undo2 } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { Swatches } from '#ui/kit/colours/colour.tsx';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import {
  FieldRow,
  NumberInput,
  Segmented,
  Select,
  Slider,
  Switch,
  TextField,
} from '#ui/kit/controls/fields.tsx';
import { Chip, Key, PanelSection, PanelState, Tabs } from '#ui/kit/controls/panel.tsx';
import { ProgressBar, Spinner } from '#ui/kit/controls/progress.tsx';
import { RangeSlider } from '#ui/kit/controls/range-slider.tsx';
import { Dialog, MenuItem, Popover, Toast } from '#ui/kit/popups/popup.tsx';
import '#ui/theme/base.css';

function Sheet({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section style={{ display: 'grid', gap: 12, alignContent: 'start' }}>
      <h3 style={{ color: 'var(--text-2)' }}>{title}</h3>
      {children}
    </section>
  );
}

const Line = ({ children }: { children: ReactNode }) => (
  <div style={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 8 }}>{children}</div>
);

const ASPECTS = [
  { value: '9:16', label: '9:16' },
  { value: '1:1', label: '1:1' },
  { value: '16:9', label: '16:9', disabled: true },
] as const;

const TABS = ['대본', '제목', '자막', '화면', '소리'].map((label) => ({ value: label, label }));

function KitPage() {
  const [on, setOn] = useState(true);
  const [size, setSize] = useState(40);
  const [range, setRange] = useState({ from: 20, to: 65 });
  const [aspect, setAspect] = useState<string>('9:16');
  const [tab, setTab] = useState('대본');
  const [colour, setColour] = useState('#ffd34d');
  const [text, setText] = useState('');
  const [menu, setMenu] = useState(false);
  const [dialog, setDialog] = useState(false);
  const menuButton = useRef<HTMLButtonElement>(null);
  const kinds = ['main', 'plain', 'quiet', 'danger'] as const;
  return (
    <main
      style={{
        height: '100%',
        overflow: 'auto',
        padding: 32,
        display: 'grid',
        gridTemplateColumns: 'repeat(auto-fill, minmax(340px, 1fr))',
        gap: 40,
      }}
    >
      <Sheet title="버튼">
        {kinds.map((kind) => (
          <Line key={kind}>
            <Button kind={kind}>영상 만들기</Button>
            <Button kind={kind} icon={<Scissors size={15} />}>
              나누기
            </Button>
            <Button kind={kind} busy>
              만드는 중
            </Button>
            <Button kind={kind} off="먼저 컷을 골라 주세요">
              지우기
            </Button>
          </Line>
        ))}
        <Line>
          <Button kind="main" size="large">
            영상 고르기
          </Button>
          <Button size="large">직접 자르기</Button>
        </Line>
        <Line>
          <IconButton icon={<House size={17} />} label="홈" />
          <IconButton icon={<Undo2 size={17} />} label="되돌리기" off="되돌릴 것이 없어요" />
          <IconButton icon={<Eye size={17} />} label="자막 보이기" pressed />
          <IconButton icon={<Play size={17} />} label="재생" kind="plain" />
        </Line>
      </Sheet>
      <Sheet title="입력">
        <TextField
          label="찾기"
          icon={<Search size={15} />}
          placeholder="대본에서 찾기"
          value={text}
          onChange={setText}
        />
        <TextField
          label="링크"
          icon={<Link size={15} />}
          size="large"
          wrong
          value="htp:/틀린 주소"
          onChange={() => {}}
        />
        <TextField label="꺼진 칸" value="지금은 못 바꿔요" disabled onChange={() => {}} />
        <FieldRow label="크기">
          <Slider label="크기" value={size} min={0} max={100} onChange={setSize} />
          <NumberInput label="크기" value={size} unit="%" onSend={setSize} />
        </FieldRow>
        <FieldRow label="꺼진 크기">
          <Slider label="꺼진 크기" value={20} min={0} max={100} disabled onChange={setSize} />
        </FieldRow>
        <RangeSlider labels={{ from: '시작', to: '끝' }} {...range} max={100} gap={10} onChange={setRange} />
        <FieldRow label="소리 다듬기">
          <Switch label="소리 다듬기" on={on} onToggle={setOn} />
        </FieldRow>
        <FieldRow label="꺼진 스위치">
          <Switch label="꺼진 스위치" on={false} disabled onToggle={setOn} />
        </FieldRow>
        <Line>
          <Segmented label="비율" value={aspect} choices={ASPECTS} onChange={setAspect} />
          <Select label="비율" value={aspect} choices={ASPECTS} onChange={setAspect} />
        </Line>
        <Swatches
          value={colour}
          colors={['#ffffff', '#ffd34d', '#6fe08c', '#6fc3ff', '#ff8fb1']}
          onPick={setColour}
        />
      </Sheet>
      <Sheet title="패널">
        <div style={{ background: 'var(--ground-1)', borderRadius: 10, overflow: 'hidden' }}>
          <Tabs label="패널" value={tab} tabs={TABS} onChange={setTab} />
          <PanelSection title="배경 음악" on={on} onToggle={setOn} aside="1:04">
            <FieldRow label="음량">
              <Slider label="음량" value={size} min={0} max={100} onChange={setSize} />
            </FieldRow>
          </PanelSection>
          <PanelSection title="표시">
            <Line>
              <Chip>컷 4개</Chip>
              <Chip tone="warn">1.2초 쉼</Chip>
              <Chip tone="ok">저장됐어요</Chip>
              <Chip tone="fail">못 만들었어요</Chip>
              <Chip tone="accent">3</Chip>
              <Key>S</Key>
              <Key>⌘ Z</Key>
            </Line>
          </PanelSection>
        </div>
      </Sheet>
      <Sheet title="기다림과 끝">
        <Line>
          <Spinner /> 불러오는 중
        </Line>
        <ProgressBar percent={null} label="준비" />
        <ProgressBar percent={64} label="받아쓰기" />
        <Line>
          <Button ref={menuButton} onClick={() => setMenu(!menu)}>
            메뉴 열기
          </Button>
          <Button onClick={() => setDialog(true)}>창 열기</Button>
        </Line>
        {menu && (
          <Popover anchor={menuButton} label="메뉴" onClose={() => setMenu(false)}>
            <MenuItem chosen onClick={() => setMenu(false)}>
              첫 번째 클립
            </MenuItem>
            <MenuItem aside={<Key>D</Key>} onClick={() => setMenu(false)}>
              복제하기
            </MenuItem>
            <MenuItem off="하나 남은 클립은 지울 수 없어요" onClick={() => setMenu(false)}>
              지우기
            </MenuItem>
          </Popover>
        )}
        {dialog && (
          <Dialog
            title="이 작업을 지울까요?"
            onClose={() => setDialog(false)}
            actions={
              <>
                <Button kind="quiet" onClick={() => setDialog(false)}>
                  그만두기
                </Button>
                <Button kind="danger" onClick={() => setDialog(false)}>
                  휴지통에 넣기
                </Button>
              </>
            }
          >
            <p>원본 영상은 그대로 있어요.</p>
          </Dialog>
        )}
      </Sheet>
      {(
        [
          ['empty', '아직 만든 영상이 없어요', '쇼츠를 만들면 여기에 모여요.', '영상 고르기'],
          ['loading', '불러오고 있어요', undefined, undefined],
          ['busy', '말을 글로 옮기고 있어요', '3분쯤 남았어요', '그만두기'],
          ['failed', '영상을 열 수 없어요', '파일이 옮겨졌는지 확인해 주세요.', '다시 하기'],
          ['off', '지금은 쓸 수 없어요', '인터넷에 연결되면 켜져요.', undefined],
        ] as const
      ).map(([kind, title, line, action]) => (
        <Sheet key={kind} title={kind}>
          <div style={{ background: 'var(--ground-1)', borderRadius: 10 }}>
            <PanelState
              kind={kind}
              title={title}
              text={line}
              percent={64}
              action={action ? { label: action, onClick: () => {} } : undefined}
            />
          </div>
        </Sheet>
      ))}
      <Toast text="쉬는 곳 5개를 줄였어요" action={{ label: '되돌리기', onClick: () => {} }} />
    </main>
  );
}

createRoot(document.getElementById('root')!).render(<KitPage />);
