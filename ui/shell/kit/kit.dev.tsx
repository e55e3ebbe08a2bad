/*
 * A page that shows the kit's components side by side in their various states, to look at and try
 * out. `KitPage` sets out five blocks, and those that need state keep it themselves, so a change
 * in one doesn't reach another. Within a block, several controls often share one state on purpose
 * of comparison: moving one shows how the others follow. `TABS` and `ENTRIES` are fixed sample
 * data. Components come through `./index`, so the page also depends on what that file exports.
 */
import { type ReactNode, useState } from 'react'
import { globalToast } from '@/ui/shell/toast'
import {
  Button,
  CategoryTabs,
  ChipTabs,
  ContextMenu,
  DialogActions,
  DialogFooter,
  Divider,
  Dropdown,
  EmptyState,
  ErrorBanner,
  FIELD_LABEL_CLASS,
  Icon,
  IconButton,
  InlineNumberField,
  inputClass,
  LabeledRow,
  MenuButton,
  type MenuEntry,
  MenuRow,
  Modal,
  PanelHeader,
  PaneTitleBar,
  ProgressBar,
  SearchablePicker,
  SearchField,
  SegmentedControl,
  SelectField,
  SideDrawer,
  Slider,
  Spinner,
  Toggle,
  UnderlineTabs,
  VideoPreviewBox,
} from './index'

/**
 * `break-inside-avoid` keeps a block whole where the columns of `KitPage` would otherwise split
 * it.
 */
function Block({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex break-inside-avoid flex-col gap-3 rounded-lg border border-line bg-surface-1 p-4">
      <h2 className="text-[11px] font-semibold text-muted">{title}</h2>
      {children}
    </section>
  )
}

/**
 * Wraps, because a column may be narrower than the samples in it.
 */
const Row = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-2">{children}</div>
)

/**
 * The last one has no icon, so tabs with and without one stand next to each other. The keys are
 * what `Tabs` keeps as its state.
 */
const TABS = [
  { key: 'a', label: 'Medien', icon: 'media' },
  { key: 'b', label: 'Effekte', icon: 'effects' },
  { key: 'c', label: 'Text' },
]

/**
 * Used by the menu button in `Buttons` and by the context menu in `Dialogs`, so a change shows in
 * both. Between them the entries cover a hint, a disabled and a checked one, a submenu and a
 * dangerous one; a divider is a plain string instead of an object. None holds a function to run.
 */
const ENTRIES: MenuEntry[] = [
  { label: 'Öffnen', icon: 'folder', hint: 'Strg+O' },
  { label: 'Duplizieren', icon: 'copy', disabled: true },
  { label: 'Raster', checked: true },
  { label: 'Verschieben nach', icon: 'arrowRight', items: [{ label: 'Serie A' }, { label: 'Serie B' }] },
  'divider',
  { label: 'Löschen', icon: 'trash', danger: true, hint: 'Entf' },
]

/**
 * Needs no state, as the buttons only show their looks. The last star tries the upper end of the
 * stroke: 3.5 * 200 gives a weight of 700, the most that `Icon` allows.
 */
function Buttons() {
  // `as const` keeps the four literal types; as plain strings they wouldn't do for a prop that
  // takes only certain names.
  const variants = ['primary', 'secondary', 'danger', 'ghost'] as const
  return (
    <Block title="Knöpfe">
      <Row>
        {variants.map((variant) => (
          <Button key={variant} variant={variant}>
            Exportieren
          </Button>
        ))}
      </Row>
      <Row>
        {(['xs', 'sm', 'md', 'lg'] as const).map((size) => (
          <Button key={size} size={size} variant="secondary">
            {size}
          </Button>
        ))}
        <Button loading>Lädt</Button>
        <Button disabled>Aus</Button>
      </Row>
      <Row>
        <IconButton icon="undo" title="Rückgängig" />
        <IconButton icon="snap" title="Einrasten" active />
        <IconButton icon="record" title="Aufnahme" active danger />
        <IconButton icon="redo" title="Wiederholen" disabled />
        <IconButton icon="play" title="Wiedergabe" size="md" filled />
        <MenuButton title="Mehr" entries={ENTRIES} align="left" />
      </Row>
      <Row>
        {['media', 'audio', 'text', 'sticker', 'rotate-ccw', 'movie', 'unlink', 'waves'].map((name) => (
          <Icon key={name} name={name} />
        ))}
        <Icon name="star" filled className="text-warning" />
        <Icon name="star" strokeWidth={3.5} size={28} />
      </Row>
    </Block>
  )
}

/**
 * Every control here gets its value from these states or a constant. Where the handler is empty,
 * the value passed in stays the same whatever is done to the control.
 */
function Fields() {
  // Shared by the search field and the font picker: what is typed in one stands in the other too
  // and narrows the fonts.
  const [text, setText] = useState('')
  // Holds only the `value`, while the dropdown hands over the whole option.
  const [kind, setKind] = useState('h264')
  // Shared by the slider and the number field in its value slot, so both need the same `max` of
  // 1000. The starting 100 lies exactly in the middle of the "log" track.
  const [volume, setVolume] = useState(100)
  // Shared by the inline slider and the one with a gradient: dragging either moves both, which
  // lets the two ways of filling be compared at the same value.
  const [amount, setAmount] = useState(35)
  const [speed, setSpeed] = useState(1.5)
  const [on, setOn] = useState(true)
  // A number, though a select element deals in strings: it is turned into one for `SelectField`
  // and back with `Number` on change. Kept as "30" it would match no option of the
  // `SegmentedControl`, which compares with `===` against 24, 25 and 30.
  const [fps, setFps] = useState(25)
  // Independent of the search, so the chosen font stays on the trigger even while the filter hides
  // it from the list.
  const [font, setFont] = useState('Inter')
  // Worked out anew on each render, without regard to case: "OS" leaves Oswald, "e" leaves Inter
  // and Bebas Neue. An empty text is part of every name and so leaves all three; when nothing is
  // left, the picker is told by `empty`.
  const fonts = ['Inter', 'Oswald', 'Bebas Neue'].filter((name) =>
    name.toLowerCase().includes(text.toLowerCase()),
  )
  return (
    <Block title="Felder">
      <label>
        <span className={FIELD_LABEL_CLASS}>Name</span>
        <input className={inputClass()} placeholder="Neues Projekt" />
      </label>
      <Row>
        <input className={inputClass({ size: 'xs', fullWidth: false })} defaultValue="xs" />
        <input
          className={inputClass({ size: 'sm', fullWidth: false, errored: true })}
          defaultValue="falsch"
        />
      </Row>
      <SearchField wrapper={false} value={text} onChange={setText} />
      <Row>
        <Dropdown
          value={kind}
          onChange={({ value }) => setKind(value)}
          options={[
            { value: 'h264', label: 'H.264', hint: 'mp4', group: 'Üblich', icon: 'video' },
            { value: 'h265', label: 'H.265', hint: 'mp4', group: 'Üblich', icon: 'video' },
            {
              value: 'prores',
              label: 'ProRes',
              hint: 'mov',
              group: 'Schnitt',
              icon: 'video',
              disabled: true,
            },
          ]}
        />
        <Dropdown value={null} options={[]} onChange={() => {}} errored />
        <Dropdown value={null} options={[]} onChange={() => {}} disabled />
      </Row>
      <SelectField
        value={String(fps)}
        options={[24, 25, 30]}
        onChange={({ target }) => setFps(Number(target.value))}
      />
      <SearchablePicker
        label="Schriftart"
        triggerText={font}
        triggerTag="68"
        search={text}
        onSearchChange={setText}
        categories={[
          { id: 'all', label: 'Alle' },
          { id: 'serif', label: 'Serif' },
        ]}
        activeCategory="all"
        empty={fonts.length === 0}
      >
        {({ close }) =>
          fonts.map((name) => (
            <MenuRow
              key={name}
              active={name === font}
              onClick={() => {
                // Shows on the trigger through `triggerText` and marks this row as active from the
                // next render.
                setFont(name)
                close()
              }}
            >
              {name}
            </MenuRow>
          ))
        }
      </SearchablePicker>
      <Slider
        label="Lautstärke"
        value={volume}
        max={1000}
        scaleType="log"
        onChange={setVolume}
        valueSlot={<InlineNumberField value={volume} unit=" %" max={1000} onChange={setVolume} />}
      />
      <Slider layout="inline" label="Deckkraft" value={amount} onChange={setAmount} />
      <Slider
        label="Farbton"
        value={amount}
        onChange={setAmount}
        trackGradient="linear-gradient(90deg, red, yellow, lime, aqua, blue, magenta, red)"
      />
      <Slider label="Aus" value={20} disabled onChange={() => {}} />
      <LabeledRow label="Tempo">
        <InlineNumberField value={speed} step={0.1} unit="×" min={0.1} max={10} onChange={setSpeed} />
        <InlineNumberField value={0} mixed onChange={() => {}} />
        <InlineNumberField value={0} zeroLabel="Aus" onChange={() => {}} />
        <InlineNumberField value={5} disabled onChange={() => {}} />
      </LabeledRow>
      <Toggle label="Einrasten" checked={on} onChange={setOn} />
      <Toggle label="Gesperrt" checked={false} disabled onChange={setOn} />
      <SegmentedControl
        ariaLabel="Bildrate"
        value={fps}
        onChange={setFps}
        options={[24, 25, 30].map((value) => ({ value, label: `${value} fps` }))}
      />
    </Block>
  )
}

/**
 * One key drives all three kinds of tabs, so a click in one strip moves the mark in the others.
 */
function Tabs() {
  // Has to be a key from `TABS`, or no tab would match it at the start.
  const [tab, setTab] = useState('a')
  // `CategoryTabs` goes by `id` where the others go by `key`: the first entry becomes id "a" with
  // the label "Medien", and its icon is dropped.
  const categories = TABS.map(({ key, label }) => ({ id: key, label }))
  // The subtitle 0 is there to show that `PaneTitleBar` draws a zero rather than taking it for
  // nothing.
  return (
    <Block title="Reiter und Köpfe">
      <CategoryTabs
        categories={categories}
        activeId={tab}
        onSelect={setTab}
        trailing={<IconButton icon="plus" title="Neu" />}
      />
      <UnderlineTabs tabs={TABS} activeKey={tab} onChange={setTab} />
      <ChipTabs tabs={TABS} activeKey={tab} onChange={setTab} />
      <PaneTitleBar title="Programm" icon="movie" subtitle={0} />
      <PanelHeader title="Einstellungen" subtitle="3 geändert" icon="settings" onClose={() => {}} />
      <div className="flex flex-col">
        <MenuRow icon="folder">Alle Projekte</MenuRow>
        <MenuRow icon="star" active>
          Favoriten
        </MenuRow>
        <MenuRow icon="trash" danger>
          Löschen
        </MenuRow>
      </div>
    </Block>
  )
}

/**
 * Shows what the kit has for errors, waiting and emptiness. The progress bars come with and
 * without a `value`, for work whose share is known and work whose isn't.
 */
function States() {
  // Dismissing sets the empty string, and no control here brings the text back; it returns when
  // the block is mounted anew.
  const [error, setError] = useState('Die Datei „Urlaub 2024.mov“ konnte nicht gelesen werden.')
  // The toast buttons use their `kind` as the name of the method too, so each name in that list
  // must be a method of `globalToast`.
  return (
    <Block title="Zustände">
      <ErrorBanner error={error} onDismiss={() => setError('')} />
      <Row>
        {[10, 16, 24, 40, 48].map((size) => (
          <Spinner key={size} size={size} inline />
        ))}
      </Row>
      <ProgressBar value={0.4} label="Fortschritt" />
      <ProgressBar label="Arbeitet" />
      <Divider />
      <EmptyState icon="media" message="Noch keine Medien">
        <Button size="xs" variant="secondary" className="mt-3">
          Importieren
        </Button>
      </EmptyState>
      <VideoPreviewBox src="missing.mp4" height={120} label="missing.mp4" />
      <Row>
        {(['error', 'warning', 'success', 'info'] as const).map((kind) => (
          <Button
            key={kind}
            size="xs"
            variant="secondary"
            onClick={() => globalToast[kind](`Meldung: ${kind}`)}
          >
            {kind}
          </Button>
        ))}
      </Row>
    </Block>
  )
}

/**
 * "second" has no button in the row: it is opened by confirming "panel", to try one dialog above
 * another.
 */
type Shown = 'panel' | 'plain' | 'second' | 'busy' | 'drawer'

function Dialogs() {
  // A list and not a single kind, because dialogs can be open together: after confirming the panel
  // it is panel and second, and closing the second leaves the panel open.
  const [shown, setShown] = useState<Shown[]>([])
  // Where the right click happened, measured from the edge of the viewport; null while no menu is
  // open.
  const [at, setAt] = useState<{ x: number; y: number } | null>(null)
  // Builds on the list as it is when the update runs, so two calls in a row don't overwrite each
  // other. A kind opened twice stands in it twice.
  const open = (kind: Shown) => setShown((list) => [...list, kind])
  // Takes out every entry of the kind, so one close is enough even after it was opened twice.
  const close = (kind: Shown) => setShown((list) => list.filter((entry) => entry !== kind))
  const isShown = (kind: Shown) => shown.includes(kind)
  // Dialogs are drawn in the order written here, not in that of the list. The drawer differs from
  // them: it stays mounted and is told by `open`, while each modal exists only as long as its kind
  // is in the list.
  return (
    <Block title="Dialoge und Menüs">
      <Row>
        {(['panel', 'plain', 'busy', 'drawer'] as const).map((kind) => (
          <Button key={kind} variant="secondary" onClick={() => open(kind)}>
            {kind}
          </Button>
        ))}
      </Row>
      <button
        type="button"
        className="grid h-16 place-items-center rounded-md bg-surface-2 text-muted"
        onContextMenu={(event) => {
          // Otherwise the browser's own menu would open as well.
          event.preventDefault()
          setAt({ x: event.clientX, y: event.clientY })
        }}
      >
        Rechtsklick
      </button>
      {at && <ContextMenu at={at} entries={ENTRIES} onClose={() => setAt(null)} />}
      {isShown('panel') && (
        <Modal
          title="Neues Projekt"
          subtitle="Video"
          icon="movie"
          onClose={() => close('panel')}
          footer={
            <DialogFooter>
              <DialogActions
                cancelLabel="Abbrechen"
                confirmLabel="Erstellen"
                onCancel={() => close('panel')}
                onConfirm={() => open('second')}
              />
            </DialogFooter>
          }
        >
          <input className={inputClass()} placeholder="Name" />
          <Dropdown value={null} onChange={() => {}} options={[{ value: '1', label: 'Eins' }]} />
        </Modal>
      )}
      {isShown('second') && (
        <Modal variant="plain" title="Sicher?" subtitle="Der obere Dialog" onClose={() => close('second')}>
          <DialogActions className="mt-4" onConfirm={() => close('second')} />
        </Modal>
      )}
      {isShown('plain') && (
        <Modal
          variant="plain"
          title="Löschen?"
          subtitle="Das lässt sich 10 Sekunden zurücknehmen."
          size="sm"
          onClose={() => close('plain')}
        >
          <DialogActions
            className="mt-5"
            cancelLabel="Abbrechen"
            confirmLabel="Löschen"
            onCancel={() => close('plain')}
            onConfirm={() => close('plain')}
          />
        </Modal>
      )}
      {isShown('busy') && (
        <Modal title="Wird exportiert" busy onClose={() => close('busy')}>
          <ProgressBar value={0.3} />
          <Button onClick={() => close('busy')}>Fertig</Button>
        </Modal>
      )}
      <SideDrawer
        open={isShown('drawer')}
        position="fixed"
        title="Chats"
        icon="chat"
        onClose={() => close('drawer')}
      >
        <MenuRow icon="chat">Ein Chat</MenuRow>
      </SideDrawer>
    </Block>
  )
}

/**
 * `gap-4` only parts the columns, so the blocks below one another get their distance from the
 * margin on each child. The page scrolls inside its own height.
 */
export default function KitPage() {
  return (
    <main className="h-full columns-3 gap-4 overflow-y-auto p-4 *:mb-4">
      <Buttons />
      <Dialogs />
      <Fields />
      <Tabs />
      <States />
    </main>
  )
}
