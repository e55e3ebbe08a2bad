import { canvasOf, type TimelineClip } from '@/common/project'
import { CheckRow, FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { arcPathData, overheadCirclePathData, spiralPathData, wavePathData } from '@/ui/render/geometry'
import { defaultTextMeasure, fitFontString } from '@/ui/render/text'
import { fontFamilyStack } from '@/ui/shell/fonts'
import { Button, LabeledRow, SelectField } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

/** Lines for a canvas of a size. */
const PATHS: Record<string, { name: string; make(width: number, height: number): string }> = {
  arc: { name: 'Bogen', make: (w, h) => arcPathData(0.8 * w, 0.4 * h) },
  wave: { name: 'Welle', make: (w, h) => wavePathData(0.8 * w, 0.4 * h, 2, 0.8) },
  circle: { name: 'Kreis', make: (w, h) => overheadCirclePathData(0.3 * Math.min(w, h)) },
  spiral: { name: 'Spirale', make: (w, h) => spiralPathData(0.3 * Math.min(w, h), 2) },
}

interface TextPath {
  pathData?: string | null
  startOffset?: number
  spacing?: number
  reversed?: boolean
  forceAlignment?: boolean
  perpendicularToPath?: boolean
}

/** Where a text begins on a circle so that its middle is at the top; percent of the way around. */
function offsetOverhead({ props = {}, title }: TimelineClip, width = 1920, height = 1080): number {
  const { fontSize, fontWeight, fontStyle, fontFamily } = props
  const text = String(props.text ?? title ?? '')
  const family = fontFamilyStack(fontFamily, text)
  const font = fitFontString(fontStyle === 'italic', fontWeight || 'bold', Number(fontSize) || 40, family)
  const around = 2 * Math.PI * 0.3 * Math.min(width, height)
  return Math.max(0, Math.round(25 - (50 * defaultTextMeasure()(text, font)) / around))
}

const NONE = 'none'
const OWN = 'own'

export function TextPathSection() {
  const { clip, editClipProperty, changeProps } = useClip()
  const { dispatch, getState } = useEditor()
  const path = (clip.props?.textPath ?? {}) as TextPath
  const { width, height } = canvasOf(getState())
  const pathOf = (id: string) => PATHS[id]?.make(width, height)
  const change = (patch: TextPath) => changeProps({ textPath: { ...path, ...patch } })
  const chosen = path.pathData ? (Object.keys(PATHS).find((id) => pathOf(id) === path.pathData) ?? OWN) : NONE
  const options = [
    { value: NONE, label: 'Gerade Zeilen' },
    ...Object.entries(PATHS).map(([value, { name }]) => ({ value, label: name })),
    ...(chosen === OWN ? [{ value: OWN, label: 'Eigener Pfad' }] : []),
  ]
  const choose = (id: string) => {
    if (id === OWN) return
    const startOffset = id === 'circle' ? offsetOverhead(clip, width, height) : path.startOffset
    editClipProperty('textPath', { ...path, pathData: pathOf(id) ?? null, startOffset })
  }
  return (
    <FixedSection title="Pfad" icon="bezierCurve">
      <LabeledRow label="Text läuft entlang">
        <SelectField
          fullWidth={false}
          title="Pfad des Textes"
          value={chosen}
          options={options}
          onChange={({ target }) => choose(target.value)}
        />
      </LabeledRow>
      {path.pathData && (
        <>
          <Button
            size="xs"
            variant="secondary"
            onClick={() => dispatch({ type: 'SET_TEXT_PATH_EDITING', payload: true })}
          >
            Im Bild verformen
          </Button>
          <ResettableSlider
            label="Beginn"
            max={100}
            min={0}
            unit="%"
            value={path.startOffset ?? 0}
            onChange={(startOffset) => change({ startOffset })}
          />
          <ResettableSlider
            label="Zeichenabstand"
            min={0.5}
            max={4}
            step={0.05}
            unit="×"
            defaultValue={1}
            value={path.spacing ?? 1}
            onChange={(spacing) => change({ spacing })}
          />
          <CheckRow
            label="Über den ganzen Pfad verteilen"
            checked={Boolean(path.forceAlignment)}
            onChange={(forceAlignment) => change({ forceAlignment })}
          />
          <CheckRow
            label="Zeichen folgen der Richtung"
            checked={path.perpendicularToPath !== false}
            onChange={(perpendicularToPath) => change({ perpendicularToPath })}
          />
          <CheckRow
            label="Richtung umkehren"
            checked={Boolean(path.reversed)}
            onChange={(reversed) => change({ reversed })}
          />
        </>
      )}
    </FixedSection>
  )
}
