/*
 * Lets a clip take a LUT from a built-in look, from a file or from those its project has used
 * already. A file is read, parsed and applied with its table, and the names found on clips are
 * gathered in a map that outlives the section. The list offers these names together with the
 * built-in ones. Strength is changed separately, without touching the table.
 */
import { useRef } from 'react'
import { messageOf } from '@/common/basics'
import { type KeptLut, keptLut, parseLutFile } from '@/common/colour'
import { importedLuts } from '@/common/editing/effects'
import { LUT_LOOK_NAMES } from '@/common/effects'
import { valuesEqual } from '@/common/graphics'
import { clipsOfFilm, type EditorState } from '@/common/project'
import { FixedSection, ResettableSlider } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { choicesOf, SelectField, SmallButton } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import type { GradingProps } from '../useGrading'

/**
 * Defined outside the component so the selector stays the same function. Its result is compared by
 * value, so edits that leave the LUTs alone cause no render.
 */
const ownLuts = (state: EditorState) => importedLuts(clipsOfFilm(state))

/** Twice what 65 steps take; the window would wait for others. */
const LARGEST_BYTES = 20_000_000

export function LutSection({ grading }: GradingProps) {
  const { dispatch, getState, view } = useEditor()
  const own = useEditorSelector(ownLuts, valuesEqual)
  // Those that clips have had, by name: whoever compares looks comes back to theirs.
  const place = `luts ${view.get().currentProjectPath}`
  const [knownLuts] = useKept(place, () => new Map<string, KeptLut | undefined>())
  // Names are only added here, so a LUT stays on offer after its last clip has dropped it. The
  // file name is the key: a second LUT of the same name takes the place of the first.
  for (const [table, name] of own) knownLuts.set(name, getState().lutTables[table])
  const input = useRef<HTMLInputElement>(null)
  const { clip, settings } = grading
  // Strength may be stored as strength in percent or as intensity from 0 to 1, and strength wins.
  // The slider therefore clears strength when it writes intensity, or the old value would hide the
  // new one: 35 is stored as 0.35.
  const { lut } = settings
  const remove = () => grading.change('lut|none', () => ({ lut: null }))
  // Starts at full intensity. Names missing from the map, such as the built-in looks, come without
  // a table.
  const take = (lutFilename: string, lutTable?: KeptLut) => {
    const payload = { clipId: clip.id, lutFilename, lutIntensity: 1, lutTable }
    dispatch({ type: 'APPLY_LUT', payload })
  }

  const importLutFile = async (file: File | undefined) => {
    input.current!.value = '' // the same file may be chosen again
    // No file was chosen, so the clip keeps its LUT.
    if (!file) return
    try {
      // Checked before the text is read, so a huge file is not loaded first. The error ends in the
      // same catch as a parse error and reaches the user as a toast.
      if (file.size > LARGEST_BYTES)
        throw new Error('Sie ist zu groß. Speichere sie mit höchstens 65 Stufen.')
      take(file.name, keptLut(parseLutFile(await file.text(), file.name)))
    } catch (error) {
      console.error('[LUT Import] Parse error:', error)
      globalToast.error(`LUT-Datei konnte nicht geladen werden: ${messageOf(error)}`)
    }
  }
  return (
    <FixedSection title="LUT" icon="grid_on" hasChanges={Boolean(lut)} onReset={remove}>
      <div className="flex items-center gap-2">
        <SelectField
          title="LUT"
          aria-label="LUT"
          value={lut?.filename ?? ''}
          options={[
            { value: '', label: 'Keine' },
            ...[...knownLuts.keys()].map((name) => ({ value: name, label: name })),
            ...choicesOf(LUT_LOOK_NAMES),
          ]}
          onChange={({ target: { value } }) => (value ? take(value, knownLuts.get(value)) : remove())}
        />
        <SmallButton onClick={() => input.current!.click()}>Importieren…</SmallButton>
      </div>
      <input
        ref={input}
        type="file"
        hidden
        accept=".cube,.3dl,.txt"
        aria-label="LUT-Datei"
        onChange={({ target }) => void importLutFile(target.files?.[0])}
      />
      {lut && (
        <ResettableSlider
          label="Stärke"
          min={0}
          max={100}
          unit="%"
          defaultValue={100}
          value={Math.round(lut.strength ?? (lut.intensity ?? 1) * 100)}
          onChange={(value) =>
            grading.change('lut|strength', ({ lut }) => ({
              lut: { ...lut, strength: undefined, intensity: value / 100 },
            }))
          }
        />
      )}
    </FixedSection>
  )
}
