/*
 * Shows the font and the weight of a text as property rows. FontRow and WeightRow read the value
 * to show from their property and pass a pick on through onPick, without writing to the document
 * themselves. WeightSelect takes plain values instead of a property, so it can also serve several
 * texts at once.
 */
import type { GraphicLeaf } from '@/common/graphics'
import { FontPicker } from '@/ui/editor/kit'
import { SelectField } from '@/ui/shell/kit'
import { useShownValue } from '../values/useShownValue'
import { ValueLabel } from '../values/ValueLabel'
import { weightOptions } from './weights'

interface FontRowProps {
  property: GraphicLeaf
  name: string
  locked: boolean
  onPick: (font: string) => void
}

export function FontRow({ property, name, locked, onPick }: FontRowProps) {
  const font = String(useShownValue(property, true))
  return (
    <>
      <ValueLabel name={name} />
      <div className="w-40 shrink-0">
        <FontPicker compact value={font} locked={locked} onPick={onPick} />
      </div>
    </>
  )
}

interface WeightRowProps extends Omit<FontRowProps, 'onPick'> {
  fontProp: GraphicLeaf | undefined
  onPick: (weight: number) => void
}

export function WeightRow({ property, name, locked, fontProp, onPick }: WeightRowProps) {
  const weight = Number(useShownValue(property, true))
  // A hook has to run on every render, so the call can't be skipped when there is no font
  // property; the weight property is passed in its place.
  const font = String(useShownValue(fontProp ?? property, true))
  return (
    <>
      <ValueLabel name={name} />
      <WeightSelect fonts={[font]} {...{ name, weight, locked, onPick }} />
    </>
  )
}

interface WeightSelectProps {
  /**
   * Several fonts offer the weights they share, or all of theirs when they share none.
   */
  fonts: readonly string[]
  name: string
  /** None when several texts have different ones. */
  weight: number | null
  locked: boolean
  onPick: (weight: number) => void
}

/**
 * The select reports its value as text, hence the conversion to a number; a null weight shows the
 * dash.
 */
export const WeightSelect = ({ fonts, name, weight, locked, onPick }: WeightSelectProps) => (
  <SelectField
    fullWidth={false}
    aria-label={name}
    className="h-6! w-32 rounded-md! px-2! text-xs!"
    value={weight}
    placeholder="—"
    disabled={locked}
    options={weightOptions(fonts)}
    onChange={({ target }) => onPick(Number(target.value))}
  />
)
