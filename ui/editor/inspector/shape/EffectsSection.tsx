/*
 * Lists the effects stored on a shape, each as a card of controls, and offers those not yet used
 * for adding. A catalogue drives both halves: it supplies the names, the controls with their
 * ranges and the initial values. Edits replace the whole effects array, while keyframes of numbers
 * are addressed by a path holding the effect's index, so position in the array matters.
 */
import type { ShapeEffect } from '@/common/graphics'
import { KeyframeDiamond, SearchableSection } from '@/ui/editor/kit'
import { SmallIconButton } from '@/ui/shell/kit'
import { ColorPropertyRow, PropertySliderRow, SelectRow } from './rows'
import { withoutEffect } from './shapeEdits'
import { useShape } from './useShape'

/** A colour, or a number with its range. */
type EffectParam = string | readonly [initial: number, min: number, max: number, step?: number]

/**
 * The key is the stored effect type and each params key is the stored parameter name, so renaming
 * one cuts existing projects off from their values. A string makes a colour row, a tuple a slider.
 */
const SHAPE_EFFECT_CATALOGUE: Readonly<
  Record<string, { name: string; params: Readonly<Record<string, EffectParam>> }>
> = {
  dropShadow: {
    name: 'Drop Shadow',
    params: {
      color: '#000000',
      offsetX: [4, -50, 50],
      offsetY: [4, -50, 50],
      blur: [8, 0, 100],
      spread: [0, -20, 50],
    },
  },
  innerShadow: {
    name: 'Inner Shadow',
    params: { color: '#000000', offsetX: [2, -50, 50], offsetY: [2, -50, 50], blur: [6, 0, 100] },
  },
  gaussianBlur: { name: 'Gaussian Blur', params: { radius: [5, 0, 100] } },
  glow: { name: 'Glow', params: { color: '#ffffff', radius: [10, 0, 100], intensity: [1, 0.1, 5, 0.1] } },
  innerGlow: {
    name: 'Inner Glow',
    params: { color: '#ffffff', radius: [8, 0, 50], intensity: [1, 0.1, 5, 0.1] },
  },
  stroke: { name: 'Outer Stroke', params: { color: '#ffffff', width: [2, 0, 20] } },
}

function EffectCard({ effect, index }: { effect: ShapeEffect; index: number }) {
  const { props, write, writeAndRename, numberAt, writeNumber, isKeyed, toggleKeyframe } = useShape()
  // The assertion holds because the list renders a card only for types that the catalogue owns.
  const { name, params } = SHAPE_EFFECT_CATALOGUE[effect.type]!
  const effects = props.effects!
  // Copies the array, the effect and its params, leaving the stored objects untouched and the
  // other parameters as they were.
  const changed = (key: string, value: number | string) =>
    effects.with(index, { ...effect, params: { ...effect.params, [key]: value } })
  return (
    <article aria-label={name} className="flex flex-col gap-1 rounded-lg bg-surface-2 px-2.5 py-1.5">
      <header className="flex items-center">
        <h4 className="min-w-0 flex-1 truncate font-medium text-xs">{name}</h4>
        <SmallIconButton
          icon="close"
          title={`${name} entfernen`}
          onClick={() => writeAndRename({ effects: effects.toSpliced(index, 1) }, withoutEffect(index))}
        />
      </header>
      {Object.entries(params).map(([key, param]) => {
        // A parameter absent from the stored effect falls back to the catalogue's initial value.
        // Colours are written straight to the array and have no keyframe diamond.
        const stored = effect.params?.[key]
        if (typeof param === 'string')
          return (
            <ColorPropertyRow
              key={key}
              label={key}
              color={String(stored ?? param)}
              onChange={(value) => write('effects', changed(key, value))}
            />
          )
        const [initial, min, max, step = 1] = param
        // For the second effect's blur this is 'effects.1.blur'. Removing an effect moves the
        // later ones down by one, which is why the close button passes withoutEffect(index) along
        // with the shortened array.
        const path = `effects.${index}.${key}`
        const value = numberAt(path, Number(stored ?? initial))
        return (
          <PropertySliderRow
            key={key}
            label={key}
            {...{ min, max, step, value }}
            onChange={(next) => writeNumber(path, next, { effects: changed(key, next) })}
            after={
              <KeyframeDiamond
                size={12}
                hasKeyframes={isKeyed(path)}
                title={`Add keyframe for ${key}`}
                onClick={() => toggleKeyframe(path, value)}
              />
            }
          />
        )
      })}
    </article>
  )
}

export function ShapeEffectsList() {
  const { props, write } = useShape()
  const effects = Array.isArray(props.effects) ? props.effects : []
  // Only unused types are offered, so adding here gives a shape at most one effect of each type.
  // The cards rely on that, as their React key is the type.
  const missing = Object.entries(SHAPE_EFFECT_CATALOGUE).filter(
    ([type]) => !effects.some((effect) => effect.type === type),
  )
  const add = (type: string) => {
    const params = Object.entries(SHAPE_EFFECT_CATALOGUE[type]!.params)
    // Takes the colour itself or the first number of the tuple: dropShadow starts as color
    // '#000000', offsetX 4, offsetY 4, blur 8, spread 0.
    const initial = Object.fromEntries(
      params.map(([key, param]) => [key, typeof param === 'string' ? param : param[0]]),
    )
    write('effects', [...effects, { type, params: initial }])
  }
  return (
    <SearchableSection title="Effekte" icon="effects" badge={effects.length || undefined}>
      {effects.map((effect, index) =>
        Object.hasOwn(SHAPE_EFFECT_CATALOGUE, effect.type) ? (
          <EffectCard key={effect.type} effect={effect} index={index} />
        ) : null,
      )}
      {missing.length > 0 && (
        <SelectRow
          label="Effekt hinzufügen"
          value=""
          placeholder="Wählen…"
          icon="effects"
          width="w-44"
          options={missing.map(([value, { name }]) => ({ value, label: name }))}
          onChange={add}
        />
      )}
    </SearchableSection>
  )
}
