import { withoutHiding } from '@/common/editing'
import { TEXT_LOOK } from '@/common/project'
import { firstShadow, textShadowOffset } from '@/common/text'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { ChoiceRow, choicesOf } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { isOnPath, numberOf, SwitchSection, TextColor, TextSlider, useTextProps } from './TextProps'

const EFFECTS = choicesOf(TEXT_LOOK.textEffect.choices)
const PAINT_ORDERS = choicesOf(TEXT_LOOK.paintOrder.choices)
const SHAPES = choicesOf(TEXT_LOOK.backgroundShape.choices)

export function ColorSection() {
  const { clip } = useClip()
  const { props, change } = useTextProps()
  const isPaintedOver = Object.keys(withoutHiding(clip, 'color')).length > 0
  const hasGradient = Boolean(props.fillGradientEnabled)
  const toggleGradient = (fillGradientEnabled: boolean) =>
    change({
      fillGradientEnabled,
      fillGradientTop: props.fillGradientTop || '#ffffff',
      fillGradientBottom: props.fillGradientBottom || '#6aa7ff',
    })
  return (
    <FixedSection title="Farbe" icon="palette">
      <TextColor
        property="color"
        label="Schriftfarbe"
        defaultValue="#ffffff"
        opacity={isPaintedOver ? undefined : ['colorOpacity', 100]}
      />
      <CheckRow label="Verlauf" checked={hasGradient} onChange={toggleGradient} />
      {hasGradient && (
        <>
          <TextColor property="fillGradientTop" label="Oben" defaultValue="#ffffff" />
          <TextColor property="fillGradientBottom" label="Unten" defaultValue="#6aa7ff" />
        </>
      )}
      <ChoiceRow
        label="Effekt"
        value={String(props.textEffect ?? '')}
        options={EFFECTS}
        onChange={(value) => change({ textEffect: value || null })}
      />
    </FixedSection>
  )
}

export function OutlineSection() {
  const { props, rows } = useTextProps()
  const order = props.paintOrder === 'fill stroke' ? 'fill stroke' : 'stroke fill'
  const hasLine = Boolean(props.innerLineEnabled)
  return (
    <FixedSection title="Kontur" icon="border_style">
      <TextSlider property="outlineWidth" label="Konturbreite" max={60} step={0.5} defaultValue={0} />
      {numberOf(props, 'outlineWidth', 0) > 0 && (
        <>
          <TextColor
            property="outlineColor"
            label="Konturfarbe"
            defaultValue="#000000"
            opacity={['outlineOpacity', 100]}
          />
          {rows.choice('paintOrder', 'Lage', PAINT_ORDERS, 'stroke fill')}
          {order === 'stroke fill' && rows.check('innerLineEnabled', 'Innere Linie')}
          {order === 'stroke fill' && hasLine && (
            <>
              <TextSlider property="innerLineWidth" label="Linienbreite" min={1} max={30} defaultValue={1} />
              <TextColor property="innerLineColor" label="Linienfarbe" defaultValue="#000000" />
            </>
          )}
        </>
      )}
    </FixedSection>
  )
}

export function ShadowSection() {
  const { props, change } = useTextProps()
  const [x, y] = textShadowOffset(props)
  const offset = (axis: 'shadowX' | 'shadowY', label: string, value: number) => (
    <ResettableSlider
      label={label}
      min={-100}
      max={100}
      unit=" px"
      value={value}
      // A distance would go before the offset.
      onChange={(next) => change({ shadowX: x, shadowY: y, [axis]: next, shadowDistance: null })}
    />
  )
  return (
    <SwitchSection
      title="Schatten"
      icon="ev_shadow"
      isOn={Boolean(props.shadowEnabled)}
      onToggle={(shadowEnabled) => change({ shadowEnabled, ...(shadowEnabled && firstShadow(props)) })}
    >
      <TextColor
        property="shadowColor"
        label="Schattenfarbe"
        defaultValue="#000000"
        opacity={['shadowOpacity', 50]}
      />
      {offset('shadowX', 'Versatz X', x)}
      {offset('shadowY', 'Versatz Y', y)}
      <TextSlider property="shadowBlur" label="Weichheit" max={100} defaultValue={0} />
    </SwitchSection>
  )
}

export function GlowSection() {
  const { props, change } = useTextProps()
  return (
    <SwitchSection
      title="Leuchten"
      icon="flare"
      isOn={Boolean(props.glowEnabled)}
      onToggle={(glowEnabled) => change({ glowEnabled })}
    >
      <TextColor property="glowColor" label="Leuchtfarbe" defaultValue="#5ea2ff" />
      <TextSlider property="glowIntensity" label="Stärke" max={100} unit="%" defaultValue={50} />
      <TextSlider property="glowRadius" label="Reichweite" max={150} defaultValue={0} />
    </SwitchSection>
  )
}

export function BackgroundSection() {
  const { props, change, rows } = useTextProps()
  if (isOnPath(props)) return null
  return (
    <SwitchSection
      title="Hintergrund"
      icon="rectangle"
      isOn={Boolean(props.bgBoxEnabled)}
      onToggle={(bgBoxEnabled) => change({ bgBoxEnabled })}
    >
      <TextColor
        property="bgBoxColor"
        label="Hintergrundfarbe"
        defaultValue="#000000"
        opacity={['bgBoxOpacity', 80]}
      />
      <TextSlider property="bgBoxRadius" label="Eckenradius" max={100} defaultValue={12} />
      <TextSlider property="bgBoxPaddingX" label="Rand waagerecht" max={200} defaultValue={24} />
      <TextSlider property="bgBoxPaddingY" label="Rand senkrecht" max={200} defaultValue={12} />
      {rows.check('bgBoxPerLine', 'Ein Hintergrund pro Zeile')}
      <CheckRow
        label="Wächst mit den Wörtern"
        title="Nur bei Wörtern, die nacheinander erscheinen"
        checked={Boolean(props.bgBoxFollowsWords)}
        onChange={(bgBoxFollowsWords) => change({ bgBoxFollowsWords })}
      />
    </SwitchSection>
  )
}

/** Shapes behind a text with a colour of their own, and letters with depth. */
export function FurtherStyleSection() {
  const { props, rows } = useTextProps()
  const hasShape = !isOnPath(props) && Boolean(props.backgroundShape && props.backgroundShape !== 'none')
  return (
    <FixedSection title="Form und Tiefe" icon="deployed_code">
      {!isOnPath(props) && rows.choice('backgroundShape', 'Form', SHAPES, 'none')}
      {hasShape && <TextColor property="backgroundColor" label="Formfarbe" defaultValue="#000000" />}
      <TextSlider property="extrusionDepth" label="Tiefe" max={60} defaultValue={0} />
      {numberOf(props, 'extrusionDepth', 0) > 0 && (
        <>
          <TextColor property="materialColor" label="Seitenfarbe" defaultValue="#333333" />
          <TextSlider property="bevelDepth" label="Abschrägung" max={20} defaultValue={0} />
        </>
      )}
    </FixedSection>
  )
}
