/*
 * Switches a shape's particle emitter on and off and edits its settings. A table of row
 * descriptions, grouped under captions, is turned into sliders, choices and colour fields. The
 * stored emitter may be partial or null: defaults are laid under it for display, while its bare
 * presence decides whether the rows show at all.
 */
import { CheckRow, SearchableSection } from '@/ui/editor/kit'
import { DRAWN_EMITTER, type DrawnEmitter } from '@/ui/render/particles'
import { choicesOf } from '@/ui/shell/kit'
import { useClip, useLastOfEach } from '../panel/ClipContext'
import { Caption, ColorPropertyRow, PropertySliderRow, SelectRow } from './rows'
import { useShape } from './useShape'

/**
 * Keeps the keys of DrawnEmitter whose value is a number; the others map to never and drop out of
 * the union. A slider row for a text setting therefore doesn't compile.
 */
type NumberName = {
  [Name in keyof DrawnEmitter]: DrawnEmitter[Name] extends number ? Name : never
}[keyof DrawnEmitter]

type NumberRow = { name: NumberName; label: string; min: number; max: number; step?: number; unit?: string }
type ChoiceRow = {
  name: 'emitterType' | 'shape' | 'sizeOverLife'
  label: string
  choices: Record<string, string>
}
type ColourRow = { name: 'color' | 'colorEnd'; label: string }

/**
 * The three row kinds carry no tag. Rendering tells them apart by their fields: choices means a
 * select, min a slider, neither a colour.
 */
const GROUPS: Readonly<Record<string, readonly (NumberRow | ChoiceRow | ColourRow)[]>> = {
  Emission: [
    { name: 'rate', label: 'Rate', min: 1, max: 200, unit: '/s' },
    { name: 'lifetime', label: 'Lifetime', min: 0.1, max: 10, step: 0.1, unit: 's' },
    {
      name: 'emitterType',
      label: 'Emitter Type',
      choices: { point: 'Point', line: 'Line', rect: 'Rectangle', circle: 'Circle' },
    },
    { name: 'emitterWidth', label: 'Width', min: 1, max: 500, unit: 'px' },
    { name: 'emitterHeight', label: 'Height', min: 1, max: 500, unit: 'px' },
  ],
  Bewegung: [
    { name: 'speed', label: 'Speed', min: 0, max: 500, unit: 'px/s' },
    { name: 'speedVariance', label: 'Speed Variance', min: 0, max: 200 },
    { name: 'direction', label: 'Direction', min: -180, max: 180, unit: '°' },
    { name: 'spread', label: 'Spread', min: 0, max: 180, unit: '°' },
    { name: 'gravity', label: 'Gravity', min: -200, max: 200 },
  ],
  Aussehen: [
    {
      name: 'shape',
      label: 'Shape',
      choices: { circle: 'Circle', square: 'Square', triangle: 'Triangle', star: 'Star', line: 'Line' },
    },
    { name: 'size', label: 'Size', min: 1, max: 50, unit: 'px' },
    { name: 'sizeVariance', label: 'Size Variance', min: 0, max: 30 },
    {
      name: 'sizeOverLife',
      label: 'Size Over Life',
      choices: { none: 'Constant', shrink: 'Shrink', grow: 'Grow', pulse: 'Pulse' },
    },
  ],
  Farbe: [
    { name: 'color', label: 'Start Color' },
    { name: 'colorEnd', label: 'End Color' },
    { name: 'opacity', label: 'Start Opacity', min: 0, max: 100, unit: '%' },
    { name: 'opacityEnd', label: 'End Opacity', min: 0, max: 100, unit: '%' },
  ],
}

/** Only some kinds of emitters have a width or a height. */
const SIZED: Partial<Record<string, readonly string[]>> = {
  emitterWidth: ['rect', 'line', 'circle'],
  emitterHeight: ['rect'],
}

export function EmitterSection() {
  const { props, write } = useShape()
  const stored = props.particleEmitter as Partial<DrawnEmitter> | null | undefined
  // Spreading null or undefined adds nothing, so without a stored emitter this is just the
  // defaults.
  const emitter = { ...DRAWN_EMITTER, ...stored }
  const { editClipProperties } = useClip()
  const last = useLastOfEach('particles', ({ props }) => props?.particleEmitter)
  // Switching off writes null, which loses the settings from the clip; switching on again takes
  // the remembered emitter of that clip, or the defaults. The callback runs per clip, so several
  // chosen clips can each get back their own.
  const toggle = (isOn: boolean) =>
    editClipProperties((one) => ({ particleEmitter: isOn ? (last(one) ?? DRAWN_EMITTER) : null }))
  // Writes the merged emitter, so the first edit of a partial one also stores the defaults for
  // what it lacked.
  const change = (name: keyof DrawnEmitter, value: number | string) =>
    write('particleEmitter', { ...emitter, [name]: value })
  return (
    <SearchableSection title="Partikel" icon="sparkles" defaultOpen={Boolean(stored)}>
      <CheckRow label="Partikel aussenden" checked={Boolean(stored)} onChange={toggle} />
      {stored &&
        Object.entries(GROUPS).map(([title, rows]) => (
          <div key={title} className="flex flex-col gap-1">
            <Caption>{title}</Caption>
            {rows.map((row) => {
              // Names not in SIZED pass. A 'circle' shows the width but hides the height, and a
              // 'point' hides both; the hidden values stay stored.
              if (SIZED[row.name] && !SIZED[row.name]!.includes(emitter.emitterType)) return null
              // Spread after the row in the slider, so label and onChange come from here.
              const shared = {
                label: row.label,
                onChange: (value: number | string) => change(row.name, value),
              }
              if ('choices' in row)
                return (
                  <SelectRow
                    key={row.name}
                    {...shared}
                    value={emitter[row.name]}
                    options={choicesOf(row.choices)}
                  />
                )
              if ('min' in row)
                return <PropertySliderRow key={row.name} {...row} {...shared} value={emitter[row.name]} />
              return <ColorPropertyRow key={row.name} {...shared} color={emitter[row.name]} />
            })}
          </div>
        ))}
    </SearchableSection>
  )
}
