/*
 * Shows the preview's current picture as a waveform, parade, vectorscope or histogram. ScopesView
 * takes frames from usePreviewFrameGrab and hands the latest to Scope, which picks the view and
 * lays the fitting scale over it. The kind and the waveform's channel are stored choices, each
 * under its own key. Closing the panel sets scopesVisible to false; ScopesPlace reads that flag
 * and unmounts everything here, which also ends the grabbing.
 */
import { useEditor } from '@/ui/editor/state'
import { choicesOf, EmptyState, PanelHeader, SegmentedControl, useStoredChoice } from '@/ui/shell/kit'
import { usePreviewFrameGrab } from './grab'
import type { ScopeFrame } from './measure'
import { HistogramScope, ParadeScope, VECTORSCOPE_SIZE, VectorscopeView, WaveformScope } from './views'

/**
 * Scope and ScopesView compare these values as plain strings, so a renamed value must change there
 * too; an unknown one would leave only the level lines on an empty ground.
 */
const SCOPE_KINDS = [
  { value: 'waveform', label: 'Waveform', title: 'Waveform — Pegel je Bildspalte' },
  { value: 'parade', label: 'Parade', title: 'RGB-Parade — R, G, B nebeneinander' },
  { value: 'vectorscope', label: 'Vektorskop', title: 'Vektorskop — Farbton und Sättigung' },
  { value: 'histogram', label: 'Histogramm', title: 'Histogramm — Tonwertverteilung' },
]
const WAVEFORM_CHANNELS = choicesOf({ luma: 'Luma', rgb: 'RGB' })
const SCOPES_KIND_KEY = 'zq-scopes-kind'
const SCOPES_WAVE_MODE_KEY = 'zq-scopes-wave-mode'

const LEVELS = [100, 75, 50, 25, 0]
const CODES = [0, 64, 128, 192, 255]

/**
 * Percent of full level, counted from the bottom: 75 lies 25% below the top. The label of 0 stands
 * above its line, since the box around it cuts off what reaches below.
 */
const LevelGraticule = () => (
  <div className="pointer-events-none absolute inset-0">
    {LEVELS.map((level) => (
      <div
        key={level}
        className="absolute inset-x-0 border-white/15 border-t"
        style={{ top: `${100 - level}%` }}
      >
        <span className={`absolute left-1 text-[10px] text-muted ${level === 0 ? 'bottom-0' : 'top-0'}`}>
          {level}
        </span>
      </div>
    ))}
  </div>
)

/**
 * Codes run from left to right, so 64 lies at about 25.1%. The label of 255 goes to the left of
 * its line, or it would be cut off at the edge.
 */
const HistogramGraticule = () => (
  <div className="pointer-events-none absolute inset-0 text-[10px] text-muted">
    {CODES.map((code) => (
      <div
        key={code}
        className="absolute inset-y-0 border-white/15 border-l"
        style={{ left: `${(code / 255) * 100}%` }}
      >
        <span className={`absolute bottom-0 bg-black/60 ${code === 255 ? 'right-1' : 'left-1'}`}>{code}</span>
      </div>
    ))}
  </div>
)

/**
 * The units cqw and cqh refer to the size container that ScopesView puts around this. The square
 * takes the smaller of its width and height, within the two limits; without that container they
 * would follow the window instead.
 */
function Scope({ kind, channel, frame }: { kind: string; channel: string; frame: ScopeFrame }) {
  if (kind === 'vectorscope')
    return (
      <div
        className="relative mx-auto aspect-square rounded-md bg-black"
        // Whole even in a low panel.
        style={{ width: `clamp(140px, min(100cqw, 100cqh), ${VECTORSCOPE_SIZE}px)` }}
      >
        <VectorscopeView frame={frame} />
      </div>
    )
  return (
    <div>
      <div className="relative aspect-video overflow-hidden rounded-md bg-black">
        {kind === 'waveform' && <WaveformScope frame={frame} channel={channel} />}
        {kind === 'parade' && <ParadeScope frame={frame} />}
        {kind === 'histogram' ? (
          <>
            <HistogramScope frame={frame} />
            <HistogramGraticule />
          </>
        ) : (
          <LevelGraticule />
        )}
      </div>
      {kind === 'parade' && (
        <div className="grid grid-cols-3 pt-1 text-center text-[11px] text-muted">
          {['R', 'G', 'B'].map((name) => (
            <span key={name}>{name}</span>
          ))}
        </div>
      )}
    </div>
  )
}

/**
 * The frame is null until a first grab succeeds. Later grabs that fail keep the last picture, so
 * the empty state doesn't flicker in between. The channel is held here even while another kind is
 * shown, and so is still there on return to the waveform.
 */
function ScopesView() {
  const frame = usePreviewFrameGrab()
  const [{ value: kind }, setKind] = useStoredChoice(SCOPES_KIND_KEY, SCOPE_KINDS)
  const [{ value: channel }, setChannel] = useStoredChoice(SCOPES_WAVE_MODE_KEY, WAVEFORM_CHANNELS)
  return (
    <div className="flex h-full flex-col gap-2 p-2">
      <SegmentedControl
        ariaLabel="Scope-Typ"
        value={kind}
        options={SCOPE_KINDS.map((option) => ({
          ...option,
          label: <span className="text-[11px]">{option.label}</span>,
        }))}
        onChange={setKind}
        className="w-full shrink-0"
      />
      {kind === 'waveform' && (
        <SegmentedControl
          ariaLabel="Waveform-Kanal"
          value={channel}
          options={WAVEFORM_CHANNELS}
          onChange={setChannel}
          className="shrink-0"
        />
      )}
      {frame ? (
        <div className="@container-size min-h-36 flex-1">
          <Scope kind={kind} channel={channel} frame={frame} />
        </div>
      ) : (
        <EmptyState
          icon="monitoring"
          message="Kein Vorschaubild verfügbar. Der Programmmonitor muss sichtbar sein."
        />
      )}
    </div>
  )
}

export function ScopesPanel({ width = 300 }: { width?: number }) {
  const { updateLayout } = useEditor()
  return (
    <section
      aria-label="Scopes"
      className="flex shrink-0 flex-col border-line border-l bg-surface-1"
      style={{ width }}
    >
      <PanelHeader title="SCOPES" onClose={() => updateLayout({ scopesVisible: false })} />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <ScopesView />
      </div>
    </section>
  )
}
