import { withoutHiding } from '@/common/editing'
import { type ClipProps, TEXT_LOOK } from '@/common/project'
import { textShadowOffset } from '@/common/text'
import { CheckRow, FixedSection, rowsOf } from '@/ui/editor/kit'
import { ChoiceRow, choicesOf } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { isOnPath, numberOf, SwitchSection, useTextProps } from './TextProps'

const EFFECTS = choicesOf(TEXT_LOOK.textEffect.choices)
const PAINT_ORDERS = choicesOf(TEXT_LOOK.paintOrder.choices)
const SHAPES = choicesOf(TEXT_LOOK.backgroundShape.choices)
const OFFSET = { min: -100, unit: ' px' }

export function ColorSection() {
  const { clip, editClipProperty } = useClip()
  const { props, rows, color } = useTextProps()
  const isPaintedOver = Object.keys(withoutHiding(clip, 'color')).length > 0
  return (
    <FixedSection title="Farbe" icon="palette">
      {color('color', isPaintedOver ? undefined : 'colorOpacity')}
      {rows.check('fillGradientEnabled', 'Verlauf')}
      {Boolean(props.fillGradientEnabled) && (
        <>
          {color('fillGradientTop', undefined, 'Oben')}
          {color('fillGradientBottom', undefined, 'Unten')}
        </>
      )}
      <ChoiceRow
        label="Effekt"
        value={String(props.textEffect ?? '')}
        options={EFFECTS}
        onChange={(value) => editClipProperty('textEffect', value || null)}
      />
    </FixedSection>
  )
}

export function OutlineSection() {
  const { props, rows, slider, color } = useTextProps()
  const isBehind = props.paintOrder !== 'fill stroke'
  return (
    <FixedSection title="Kontur" icon="border_style">
      {slider('outlineWidth')}
      {numberOf(props, 'outlineWidth', 0) > 0 && (
        <>
          {color('outlineColor', 'outlineOpacity')}
          {rows.choice('paintOrder', 'Lage', PAINT_ORDERS, 'stroke fill')}
          {isBehind && rows.check('innerLineEnabled', 'Innere Linie')}
          {isBehind && Boolean(props.innerLineEnabled) && (
            <>
              {slider('innerLineWidth')}
              {color('innerLineColor')}
            </>
          )}
        </>
      )}
    </FixedSection>
  )
}

export function ShadowSection() {
  const { editClipProperties } = useClip()
  const { props, slider, color } = useTextProps()
  const [shadowX, shadowY] = textShadowOffset(props)
  const offsets = rowsOf({ shadowX, shadowY }, editClipProperties)
  return (
    <SwitchSection title="Schatten" icon="ev_shadow" name="shadowEnabled">
      {color('shadowColor', 'shadowOpacity')}
      {offsets.slider('shadowX', 'Versatz X', OFFSET)}
      {offsets.slider('shadowY', 'Versatz Y', OFFSET)}
      {slider('shadowBlur')}
    </SwitchSection>
  )
}

export function GlowSection() {
  const { editClipProperty } = useClip()
  const { slider, color } = useTextProps()
  return (
    <SwitchSection title="Leuchten" icon="flare" name="glowEnabled">
      {color('glowColor')}
      {slider('glowIntensity', 'Stärke')}
      {slider('glowRadius', 'Reichweite', (reach) => editClipProperty('glowRadius', reach))}
    </SwitchSection>
  )
}

const shapeOf = (props: ClipProps) => String(props.backgroundShape || 'none')

export function BackgroundSection() {
  const { props, change, rows, slider, color } = useTextProps()
  if (isOnPath(props)) return null
  return (
    <SwitchSection title="Hintergrund" icon="rectangle" name="bgBoxEnabled">
      {color('bgBoxColor', 'bgBoxOpacity')}
      {/* A chosen shape has its own corners and edges, and goes around all lines. */}
      {shapeOf(props) === 'none' && (
        <>
          {slider('bgBoxRadius')}
          {slider('bgBoxPaddingX')}
          {slider('bgBoxPaddingY')}
          {rows.check('bgBoxPerLine', 'Ein Hintergrund pro Zeile')}
        </>
      )}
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
  const { editClipProperty } = useClip()
  const { props, slider, color } = useTextProps()
  const shape = shapeOf(props)
  return (
    <FixedSection title="Form und Tiefe" icon="deployed_code">
      {!isOnPath(props) && (
        <>
          <ChoiceRow
            label="Form"
            value={shape}
            options={SHAPES}
            onChange={(chosen) => editClipProperty('backgroundShape', chosen)}
          />
          {shape !== 'none' && color('backgroundColor')}
        </>
      )}
      {slider('extrusionDepth')}
      {numberOf(props, 'extrusionDepth', 0) > 0 && (
        <>
          {color('materialColor')}
          {slider('bevelDepth')}
        </>
      )}
    </FixedSection>
  )
}
