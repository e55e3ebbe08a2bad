/*
 * Edits the effect that corrects a chosen range of colours in a clip. Slider values are read from
 * the effect at the playhead and written back through set, which plans the parameter change and,
 * for the selection, also mirrors it into the clip's HSL qualifier. Picking a colour in the
 * preview and showing the mask are states of the editor, switched by their own actions. Reset
 * therefore has to clear the effect, the qualifier and the mask display together.
 */
import { useEffect } from 'react'
import { actionWith } from '@/common/editing'
import { clipLocalTime, instanceOfEffect, planEffectParams } from '@/common/editing/effects'
import { effectParamsAt, getEffectDefinition, type SliderParameter } from '@/common/effects'
import { isEmpty } from '@/common/timeline'
import { withClipInSight } from '@/ui/editor/commands'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, usePlayheadTime } from '@/ui/editor/state'
import { Divider, IconButton } from '@/ui/shell/kit'
import { HUES } from '../curves/HueCurveEditor'
import type { GradingProps } from '../useGrading'

const EFFECT = 'hslSecondary'
const DEFINITION = getEffectDefinition(EFFECT)!
/**
 * Parameter names with their defaults, against which the section tells whether anything has
 * changed.
 */
const HSL_SECONDARY_DEFAULTS = Object.fromEntries(
  DEFINITION.parameters.map((parameter) => [parameter.name, parameter.default]),
)

const QUALIFIER_SLIDERS = [
  { name: 'centerHue', label: 'Farbton', trackGradient: `linear-gradient(to right, ${HUES})` },
  { name: 'hueRange', label: 'Farbtonbreite' },
  { name: 'centerSat', label: 'Sättigung' },
  { name: 'satRange', label: 'Sättigungsbreite' },
  { name: 'centerLum', label: 'Luma' },
  { name: 'lumRange', label: 'Luma-Breite' },
  { name: 'soften', label: 'Weichheit' },
]
const CORRECTION_SLIDERS = [
  { name: 'hueShift', label: 'Farbton verschieben' },
  { name: 'saturation', label: 'Sättigung' },
  { name: 'lightness', label: 'Helligkeit' },
]
/**
 * Parameters that describe the selection and not the correction. Only these are mirrored into the
 * qualifier.
 */
const QUALIFIER_PARAMS = new Set([...QUALIFIER_SLIDERS.map(({ name }) => name), 'invert'])

/** Corrects one range of colours, chosen by hand or in the picture. */
export function HslSecondarySection({ grading }: GradingProps) {
  const editor = useEditor()
  const { apply, dispatch, getState, playhead } = editor
  const isPicking = useEditorSelector((state) => Boolean(state.hslQualifierPicking))
  const { clip } = grading
  const effect = instanceOfEffect(clip, EFFECT)
  // Values can change with time only if there are keyframes, so without them the section does not
  // follow the playhead. With them, eight updates a second are enough for the sliders.
  const time = usePlayheadTime({ maxHz: 8, enabled: !isEmpty(effect?.keyframes) })
  // Without the effect an empty object stands in, so the sliders have something to show before the
  // first edit.
  const values = effectParamsAt(DEFINITION, effect ?? {}, clipLocalTime(clip, time))

  const qualify = (qualifier: { enabled: boolean }) =>
    actionWith('SET_HSL_QUALIFIER', { clipId: clip.id, qualifier })
  // Effect and qualifier change in one apply, so they do not drift apart. The merge key names clip
  // and parameter, so edits of another slider or clip carry a different key.
  const set = (name: string, value: unknown) => {
    const mirrored = QUALIFIER_PARAMS.has(name) ? [qualify({ enabled: true, [name]: value })] : []
    // Asks the playhead at the moment of the edit, as the time used for display lags behind by up
    // to an eighth of a second or does not follow at all.
    const now = { time: playhead.getTime(), fps: getState().fps }
    apply([...planEffectParams(clip, EFFECT, { [name]: value }, now), ...mirrored], {
      merge: `colour|${clip.id}|${EFFECT}|${name}`,
    })
  }
  // Leaving the clip or its colours ends it: nobody would find its button again.
  useEffect(() => () => void dispatch({ type: 'SET_HSL_QUALIFIER_PICKING', payload: false }), [dispatch])
  const togglePicking = () => {
    if (isPicking) return dispatch({ type: 'SET_HSL_QUALIFIER_PICKING', payload: false })
    // Creates the effect before picking starts, with no parameters given, so there is an instance
    // for the picked colour.
    if (!effect) grading.setEffectParams(EFFECT, {})
    // Elsewhere it would take the colour of another clip.
    withClipInSight(editor, clip, { type: 'SET_HSL_QUALIFIER_PICKING', payload: true })
  }
  const reset = () =>
    grading.removeEffect(EFFECT, qualify({ enabled: false }), actionWith('SET_HSL_SHOW_KEY', false))
  const slider = ({ name, label, trackGradient }: (typeof QUALIFIER_SLIDERS)[number]) => {
    // Each name in the slider lists must exist in the effect's definition. An unknown one gives
    // undefined here, and taking the range from it would throw.
    const parameter = DEFINITION.parameters.find((one) => one.name === name) as SliderParameter
    const { min, max, unit, default: defaultValue } = parameter
    return (
      <ResettableSlider
        key={name}
        {...{ label, min, max, unit, trackGradient, defaultValue }}
        value={Number(values[name])}
        onChange={(value) => set(name, value)}
      />
    )
  }
  return (
    <FixedSection
      title="HSL-Sekundär"
      icon="colorize"
      hasChanges={Object.entries(HSL_SECONDARY_DEFAULTS).some(([name, value]) => values[name] !== value)}
      onReset={reset}
      actions={
        <IconButton
          icon="colorize"
          size="xs"
          pressed={isPicking}
          aria-label="Pipette"
          title={isPicking ? 'Pipette beenden' : 'Farbe im Vorschaubild aufnehmen'}
          onClick={togglePicking}
        />
      }
    >
      {isPicking && <p className="text-accent text-xs">Klicke ins Vorschaubild, um die Farbe aufzunehmen.</p>}
      <h4 className="font-medium text-muted text-xs">Auswahl</h4>
      {QUALIFIER_SLIDERS.map(slider)}
      <CheckRow label="Umkehren" checked={Boolean(values.invert)} onChange={(on) => set('invert', on)} />
      <CheckRow
        label="Maske anzeigen"
        checked={Boolean(values.showMask)}
        onChange={(on) => {
          // The mask is held twice: as a parameter of the effect and as a state of the editor.
          // Both are set from the same value, and showMask is not part of the qualifier, so set
          // does not mirror it.
          set('showMask', on)
          dispatch({ type: 'SET_HSL_SHOW_KEY', payload: on })
        }}
      />
      <Divider />
      <h4 className="font-medium text-muted text-xs">Korrektur</h4>
      {CORRECTION_SLIDERS.map(slider)}
    </FixedSection>
  )
}
