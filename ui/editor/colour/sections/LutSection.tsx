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
import { globalToast } from '@/ui/shell/toast'
import type { GradingProps } from '../useGrading'

const ownLuts = (state: EditorState) => importedLuts(clipsOfFilm(state))

/** Those that clips have had since the start, by name: whoever compares looks comes back to theirs. */
const knownLuts = new Map<string, KeptLut | undefined>()

/** Twice what 65 steps take; the window would wait for others. */
const LARGEST_BYTES = 20_000_000

export function LutSection({ grading }: GradingProps) {
  const { apply, dispatch, getState } = useEditor()
  const own = useEditorSelector(ownLuts, valuesEqual)
  for (const [table, name] of own) knownLuts.set(name, getState().lutTables[table])
  const input = useRef<HTMLInputElement>(null)
  const { clip, settings } = grading
  const { lut } = settings
  const remove = () => grading.change('lut|none', () => ({ lut: null }))

  const importLutFile = async (file: File | undefined) => {
    input.current!.value = '' // the same file may be chosen again
    if (!file) return
    try {
      if (file.size > LARGEST_BYTES)
        throw new Error('Sie ist zu groß. Speichere sie mit höchstens 65 Stufen.')
      const lutTable = keptLut(parseLutFile(await file.text(), file.name))
      const payload = { clipId: clip.id, lutFilename: file.name, lutIntensity: 1, lutTable }
      apply([{ type: 'APPLY_LUT', payload }])
    } catch (error) {
      console.error('[LUT Import] Parse error:', error)
      globalToast.error(`LUT-Datei konnte nicht geladen werden: ${messageOf(error)}`)
    }
  }
  const choose = (name: string) => {
    if (!name) return remove()
    const payload = { clipId: clip.id, lutFilename: name, lutIntensity: 1, lutTable: knownLuts.get(name) }
    dispatch({ type: 'APPLY_LUT', payload })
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
          onChange={({ target }) => choose(target.value)}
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
