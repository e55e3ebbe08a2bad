import { canvasOf } from '@/common/project'
import { withClipInSight } from '@/ui/editor/commands'
import { CheckRow, FixedSection, rowsOf } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { ChoiceRow, SmallButton } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { beginningOn, PATHS } from './paths'

const NONE = 'none'
const OWN = 'own'

export function TextPathSection() {
  const { clip, editClipProperties, changeProps } = useClip()
  const editor = useEditor()
  const path = clip.props?.textPath ?? {}
  const { width, height } = canvasOf(editor.getState())
  const pathOf = (id: string) => PATHS[id]?.make(width, height)
  const change = (patch: typeof path) => changeProps({ textPath: { ...path, ...patch } })
  const rows = rowsOf(path, change)
  const chosen = path.pathData ? (Object.keys(PATHS).find((id) => pathOf(id) === path.pathData) ?? OWN) : NONE
  const options = [
    { value: NONE, label: 'Gerade Zeilen' },
    ...Object.entries(PATHS).map(([value, { name }]) => ({ value, label: name })),
    ...(chosen === OWN ? [{ value: OWN, label: 'Eigener Pfad' }] : []),
  ]
  const choose = (id: string) => {
    if (id === OWN) return
    const pathData = pathOf(id) ?? null
    editClipProperties((one) => {
      const own = one.props?.textPath
      const startOffset = own?.forceAlignment ? 0 : beginningOn(id, pathData, one)
      return { textPath: { ...own, pathData, startOffset } }
    })
  }
  return (
    <FixedSection title="Pfad" icon="bezierCurve">
      <ChoiceRow
        label="Text läuft entlang"
        title="Pfad des Textes"
        value={chosen}
        options={options}
        onChange={choose}
      />
      {path.pathData && (
        <>
          <SmallButton
            onClick={() => withClipInSight(editor, clip, { type: 'SET_TEXT_PATH_EDITING', payload: true })}
          >
            Im Bild verformen
          </SmallButton>
          {rows.slider('startOffset', 'Beginn')}
          {rows.slider('spacing', 'Zeichenabstand', { min: 0.5, max: 4, step: 0.05, unit: '×', initial: 1 })}
          <CheckRow
            label="Über den ganzen Pfad verteilen"
            checked={Boolean(path.forceAlignment)}
            // Spread over all of the line, a text that began later would lose its end.
            onChange={(forceAlignment) =>
              editClipProperties((one) => {
                const own = one.props?.textPath
                const startOffset = forceAlignment ? 0 : beginningOn(chosen, own?.pathData ?? null, one)
                return { textPath: { ...own, forceAlignment, startOffset } }
              })
            }
          />
          {rows.check('perpendicularToPath', 'Zeichen folgen der Richtung', true)}
          {rows.check('reversed', 'Richtung umkehren')}
        </>
      )}
    </FixedSection>
  )
}
