import type { SteadySettings } from '@/common/motion'
import type { TimelineClip } from '@/common/project'
import { LastingWork } from '@/ui/editor/kit'
import { Button, cx, Icon, NumberSlider, PlainButton, SelectField, Toggle } from '@/ui/shell/kit'
import { useStabilizer } from './useStabilizer'

const MODES = [
  { id: 'smooth', name: 'Glätten', description: 'Weiche, fließende Bewegungen' },
  { id: 'no-motion', name: 'Fixieren', description: 'Kamera bleibt stabil' },
] as const

const METHODS = [
  { value: 'position', label: 'Position' },
  { value: 'position-scale-rotation', label: 'Position, Skalierung & Rotation' },
]

/** A camera that shakes more than this is a lot of work. */
const STRONG = 70

type Stabilizer = ReturnType<typeof useStabilizer>

const Modes = ({ settings, change }: Pick<Stabilizer, 'settings' | 'change'>) => (
  <div role="radiogroup" aria-label="Stabilisierungsmodus" className="grid grid-cols-2 gap-2">
    {MODES.map(({ id, name, description }) => (
      <PlainButton
        key={id}
        role="radio"
        aria-checked={settings.mode === id}
        onClick={() => change({ mode: id })}
        className={cx(
          'rounded-lg border px-2.5 py-2 text-left',
          settings.mode === id ? 'border-accent bg-accent/10' : 'border-line hover:bg-text/5',
        )}
      >
        <span className="block font-medium text-xs">{name}</span>
        <span className="block text-[11px] text-muted leading-4">{description}</span>
      </PlainButton>
    ))}
  </div>
)

function Outlook({ outlook }: { outlook: NonNullable<Stabilizer['outlook']> }) {
  const { shakiness, cropRect } = outlook
  const row = (label: string, value: string, look: string) => (
    <div className="flex justify-between">
      <dt className="text-muted">{label}</dt>
      <dd className={cx('tabular-nums', look)}>{value}</dd>
    </div>
  )
  return (
    <dl className="flex flex-col gap-1 rounded-lg bg-text/5 px-2.5 py-2 text-xs">
      {row(
        'Verwackelung erkannt:',
        `${shakiness.toFixed(0)}%`,
        shakiness > STRONG ? 'text-error' : 'text-accent',
      )}
      {row('Geschätzter Crop:', `${((1 - cropRect.width) * 100).toFixed(1)}%`, '')}
    </dl>
  )
}

export function StabilizerControls({ clip, onApplied }: { clip: TimelineClip; onApplied?: () => void }) {
  const { settings, change, outlook, work, analyse, isApplied, isPartial, apply, remove } =
    useStabilizer(clip)
  return (
    <div className="flex flex-col gap-3">
      <Modes settings={settings} change={change} />
      <SelectField
        aria-label="Methode"
        value={settings.method}
        options={METHODS}
        onChange={({ target }) => change({ method: target.value as SteadySettings['method'] })}
      />
      {outlook ? (
        <Outlook outlook={outlook} />
      ) : work ? (
        <LastingWork name={work} text="Analysiere..." />
      ) : (
        <Button variant="secondary" onClick={() => void analyse()}>
          <Icon name="search" size={16} />
          Video analysieren
        </Button>
      )}
      {isPartial && !outlook && (
        <p role="status" className="flex items-center gap-1.5 text-warning text-xs">
          <Icon name="warning" size={16} />
          Der Clip ist länger geworden, und sein neuer Teil wackelt noch. Analysiere das Video noch einmal.
        </p>
      )}
      {isApplied && !isPartial && !outlook && (
        <p className="flex items-center gap-1.5 text-accent text-xs">
          <Icon name="check" size={16} />
          Stabilisierung aktiv. Andere Einstellungen wirken nach einer neuen Analyse.
        </p>
      )}
      <NumberSlider
        label="Stärke"
        unit="%"
        value={settings.strength}
        onChange={(strength) => change({ strength })}
      />
      <NumberSlider
        label="Glättung"
        unit="%"
        value={settings.smoothness}
        disabled={settings.mode === 'no-motion'}
        onChange={(smoothness) => change({ smoothness })}
      />
      <Toggle
        label={
          <span className="text-xs">
            Automatischer Crop
            <span className="block text-[11px] text-muted">Ränder automatisch zuschneiden</span>
          </span>
        }
        ariaLabel="Automatischer Crop"
        checked={settings.autoCrop}
        onChange={(autoCrop) => change({ autoCrop })}
      />
      {(outlook || isApplied) && (
        <div className="flex justify-end gap-2">
          {isApplied && (
            <Button variant="ghost" onClick={remove}>
              Entfernen
            </Button>
          )}
          {outlook && (
            <Button
              onClick={() => {
                apply()
                onApplied?.()
              }}
            >
              Anwenden
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
