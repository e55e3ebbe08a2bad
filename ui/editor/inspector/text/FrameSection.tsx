import type { Size } from '@/common/geometry'
import type { ClipProps, TimelineClip } from '@/common/project'
import { titleHeight, titleWidth } from '@/common/titles'
import { CheckRow, FixedSection, NumberRow, rowsOf } from '@/ui/editor/kit'
import { clipBounds } from '@/ui/editor/preview'
import { choicesOf, IconButton, LabeledRow } from '@/ui/shell/kit'
import { useClip, useLastOfEach } from '../panel/ClipContext'
import { useCanvasSize } from '../picture/useSourceSize'
import { type TextFit, textBoxProps, textFitProps } from './frameEdits'
import { isOnPath, numberOf } from './TextProps'

const FITS = [
  { name: 'fixed', title: 'Fester Rahmen', icon: 'crop_free' },
  { name: 'autoWrap', title: 'Auto-Zeilen', icon: 'wrap_text' },
  { name: 'autoSize', title: 'Auto-Größe', icon: 'format_size' },
] as const

function TextFitRow() {
  const { clip, editClipProperties } = useClip()
  const canvas = useCanvasSize()
  const fit = clip.props?.textFit ?? {}
  const change = (patch: TextFit) => editClipProperties((one) => textFitProps(one.props ?? {}, patch, canvas))
  const side = (label: string, key: 'w' | 'h') => (
    <NumberRow
      label={label}
      unit="px"
      min={1}
      value={fit[key] ?? 0}
      onChange={(value) => change({ [key]: Math.max(1, Math.round(value)) })}
    />
  )
  return (
    <>
      <LabeledRow label="Rahmen">
        {FITS.map(({ name, ...button }) => (
          <IconButton
            key={name}
            {...button}
            size="xs"
            active={fit[name]}
            aria-pressed={Boolean(fit[name])}
            onClick={() => change({ [name]: !fit[name] })}
          />
        ))}
      </LabeledRow>
      {fit.fixed && side('Rahmenbreite', 'w')}
      {fit.fixed && side('Rahmenhöhe', 'h')}
      {fit.autoSize && (
        <NumberRow
          label="Max. Schriftgröße"
          title="Auto-Größe geht nie darüber; leer = die eingestellte Schriftgröße"
          unit="px"
          min={0}
          step={0.1}
          zeroLabel="Schriftgröße"
          value={fit.maxFontSize ?? 0}
          onChange={(value) => change({ maxFontSize: value > 0 ? Math.round(value * 10) / 10 : null })}
        />
      )}
    </>
  )
}

const EDGES = choicesOf({ top: 'Oben', center: 'Mitte', bottom: 'Unten' })

const boxOf = (props: ClipProps): Size => ({
  width: numberOf(props, 'textBoxWidth', 0),
  height: numberOf(props, 'textBoxHeight', 0),
})

function TextBoxRows() {
  const { clip, editClipProperties } = useClip()
  const { props = {} } = clip
  const canvas = useCanvasSize()
  /** Large enough for the words as they stand, with a little room: on the screen they are measured smaller. */
  const firstBox = (one: TimelineClip): Size => {
    const seen = clipBounds(one, undefined, canvas) ?? { width: titleWidth(one), height: titleHeight(one) }
    const length = (least: number, drawn: number) =>
      Math.max(least, Math.ceil((105 * drawn) / numberOf(one.props ?? {}, 'scale', 100)) || 0)
    return { width: length(400, seen.width), height: length(200, seen.height) }
  }
  const isOn = Boolean(props.textBoxWidth)
  const last = useLastOfEach('box', ({ props = {} }) => (props.textBoxWidth ? boxOf(props) : null))
  const toggle = (next: boolean) =>
    editClipProperties((one) => textBoxProps(one.props ?? {}, next ? (last(one) ?? firstBox(one)) : null))
  /** Free texts beside it stay free. */
  const change = (patchOf: (box: Size) => ClipProps) =>
    editClipProperties(({ props = {} }) => (props.textBoxWidth ? patchOf(boxOf(props)) : {}))
  const rows = rowsOf(props, (patch) => change(() => patch))
  const side = (label: string, property: 'textBoxWidth' | 'textBoxHeight', key: 'width' | 'height') => (
    <NumberRow
      label={label}
      unit="px"
      min={1}
      value={boxOf(props)[key]}
      onChange={(value) => change((box) => ({ [property]: value, textBox: { ...box, [key]: value } }))}
    />
  )
  return (
    <>
      <CheckRow label="Absatz in einer Textbox" checked={isOn} onChange={toggle} />
      {isOn && (
        <>
          {side('Boxbreite', 'textBoxWidth', 'width')}
          {side('Boxhöhe', 'textBoxHeight', 'height')}
          {rows.slider('columns', 'Spalten', { min: 1, max: 6, unit: '', initial: 1 })}
          {rows.slider('indent', 'Einzug', { max: 200, unit: ' px' })}
        </>
      )}
    </>
  )
}

export function TextFrameSection() {
  const { clip, changeProps } = useClip()
  const { props = {} } = clip
  if (isOnPath(props)) return null
  const isFixed = Boolean(props.textFit?.fixed)
  return (
    <FixedSection title="Textrahmen" icon="crop_free">
      <TextFitRow />
      {isFixed && rowsOf(props, changeProps).choice('verticalAlign', 'Lage im Rahmen', EDGES, 'center')}
      <TextBoxRows />
    </FixedSection>
  )
}
