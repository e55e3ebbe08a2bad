import { FILM_FORMATS, type FilmFormat } from '@/common/export'
import { cx, IconButton, inputClass, NumberInput, SelectField } from '@/ui/shell/kit'
import { codecsFor, type OutputModule } from './modules'

interface OutputModuleRowProps {
  module: OutputModule
  /** From 1. */
  place: number
  onChange: (changed: Partial<OutputModule>) => void
  /** Absent for a job's only file. */
  onRemove?: () => void
}

/** Sizes are typed whole; what is no size changes nothing. */
export const SizeField = ({
  title,
  value,
  onChange,
}: {
  title: string
  value: number
  onChange: (value: number) => void
}) => (
  <NumberInput
    min={16}
    max={8192}
    step={2}
    title={title}
    aria-label={title}
    defaultValue={value}
    key={value}
    onBlur={({ target }) => {
      const typed = Math.round(Number(target.value))
      if (typed !== value && typed >= 16 && typed <= 8192) onChange(typed)
      else target.value = `${value}`
    }}
    className={cx(inputClass({ size: 'sm', fullWidth: false }), 'w-20')}
  />
)

export const OutputModuleRow = ({ module, place, onChange, onRemove }: OutputModuleRowProps) => (
  <div className="flex items-center gap-2 text-xs">
    <span className="w-4 text-muted">{place}</span>
    <SelectField
      aria-label="Format"
      value={module.format}
      options={FILM_FORMATS.map(({ id, label }) => ({ value: id, label }))}
      onChange={({ target }) => onChange({ format: target.value as FilmFormat })}
    />
    <SelectField
      aria-label="Codec"
      value={module.codec ?? ''}
      options={[{ value: '', label: 'Auto' }, ...codecsFor(module.format)]}
      onChange={({ target }) => onChange({ codec: target.value || null })}
    />
    <SizeField title="Breite" value={module.width} onChange={(width) => onChange({ width })} />
    <span className="text-muted">x</span>
    <SizeField title="Höhe" value={module.height} onChange={(height) => onChange({ height })} />
    {onRemove && <IconButton icon="close" title="Ausgabemodul entfernen" onClick={onRemove} />}
  </div>
)
