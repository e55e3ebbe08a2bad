import { useState } from 'react'
import { shallowEqual } from '@/common/store'
import { FixedSection, OfOneNote } from '@/ui/editor/kit'
import { captureReference, clipPicture } from '@/ui/editor/preview'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { ErrorBanner, SmallButton, useTask } from '@/ui/shell/kit'
import type { GradingProps } from '../useGrading'
import { type ColorMatchAdjustments, fitColorMatch } from './fit'
import { gradedStats } from './measure'
import { loadImageData } from './pixels'
import { imageColorStats, withoutBars } from './stats'

const COLOR_MATCH_LABELS: Record<keyof ColorMatchAdjustments, string> = {
  exposure: 'Belichtung',
  contrast: 'Kontrast',
  saturation: 'Sättigung',
  temperature: 'Temperatur',
}

/** Of the picture that is measured. */
const SIDE = 96

/** Brings the clip's colours close to a picture that was set as the reference. */
export function ColorMatchSection({ grading: { clip, settings } }: GradingProps) {
  const { apply, dispatch, getState, playhead } = useEditor()
  const reference = useEditorSelector((state) => state.comparisonReferenceFrame) as string | null
  const { busy, error, run } = useTask()
  const [result, setResult] = useState<ColorMatchAdjustments | null>(null)
  const { exposure = 0, contrast = 0 } = settings.adjust?.light ?? {}
  const { richness: saturation = 0, temperature = 0 } = settings.adjust?.color ?? {}
  const current = { exposure, contrast, saturation, temperature }

  const setReference = () =>
    run(async () => {
      const frame = await captureReference()
      if (!frame) throw new Error('Das Vorschaubild konnte nicht aufgenommen werden.')
      dispatch({ type: 'SET_COMPARISON_REFERENCE', payload: { frame } })
    })
  const match = () =>
    run(async () => {
      const wanted = imageColorStats(withoutBars(await loadImageData(reference!)), 1)
      const source = clipPicture(clip, getState(), playhead.getTime(), SIDE)
      if (!source) throw new Error('Der Clip ist gerade nicht zu sehen: Stelle die Abspielposition auf ihn.')
      const adjustments =
        wanted && fitColorMatch(wanted, current, (tried) => gradedStats(source, clip, tried))
      if (!adjustments) throw new Error('Eines der Bilder enthält keine auswertbaren Pixel.')
      apply([{ type: 'APPLY_COLOR_MATCH', payload: { clipId: clip.id, adjustments } }])
      setResult(adjustments)
    })
  return (
    <FixedSection title="Farbabgleich" icon="compare">
      {reference ? (
        <div className="flex items-center gap-2 text-xs">
          <img src={reference} alt="Referenzbild" className="h-12 rounded border border-line" />
          <span className="flex-1 text-muted">Referenz gesetzt</span>
          <SmallButton disabled={busy} onClick={setReference}>
            Neu
          </SmallButton>
          <SmallButton onClick={() => dispatch({ type: 'CLEAR_COMPARISON_REFERENCE' })}>Löschen</SmallButton>
        </div>
      ) : (
        <>
          <p className="text-muted text-xs">
            Kein Referenzbild. Zum Referenzbild springen und hier oder in der Vergleichsansicht der Vorschau
            „Referenzbild setzen“ wählen.
          </p>
          <SmallButton loading={busy} onClick={setReference} className="w-full">
            Referenzbild setzen
          </SmallButton>
        </>
      )}
      <SmallButton
        variant="primary"
        loading={busy}
        disabled={!reference || busy}
        title={
          reference
            ? 'Belichtung, Kontrast, Sättigung und Temperatur an die Referenz angleichen'
            : 'Zuerst ein Referenzbild setzen'
        }
        onClick={match}
      >
        Abgleich anwenden
      </SmallButton>
      <OfOneNote>Abgeglichen wird nur dieser Clip.</OfOneNote>
      <ErrorBanner error={error} />
      {shallowEqual(result, current) && !error && (
        <dl className="grid grid-cols-2 gap-x-4 text-xs">
          {Object.entries(COLOR_MATCH_LABELS).map(([key, label]) => {
            const value = current[key as keyof ColorMatchAdjustments]
            return (
              <div key={key} className="flex justify-between">
                <dt className="text-muted">{label}</dt>
                <dd className="tabular-nums">{value > 0 ? `+${value}` : value}</dd>
              </div>
            )
          })}
        </dl>
      )}
    </FixedSection>
  )
}
