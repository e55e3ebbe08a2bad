/*
 * Measures the master for as long as it is mounted and shows the values beside the project's
 * loudness target. The effect starts measureMaster, whose `reading` store then drives the
 * rendering, and the button resets that same measurement. The bar compares one loudness value with
 * a line at the target, both placed by the same scale.
 */
import { useEffect, useState } from 'react'
import { clamp } from '@/common/basics'
import { DEFAULT_LOUDNESS_TARGET } from '@/common/project'
import { createStore } from '@/common/store'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { cx, SmallButton } from '@/ui/shell/kit'
import { measureMaster, NOTHING } from './masterLoudness'

/**
 * Stands in until the effect has started a measurement. One store for the whole module keeps the
 * subscription on the same object between renders.
 */
const SILENT = createStore(NOTHING)

const LOWEST = -40
/** What rings out after the last sound is no loudness. */
const SILENCE = -100
/**
 * Percent along a bar that runs from -40 to 0 LUFS: -23 lands at 42.5. Infinite values sit at the
 * left end, and anything above 0 at the right.
 */
const placeOf = (lufs: number) =>
  Number.isFinite(lufs) ? clamp(((lufs - LOWEST) / -LOWEST) * 100, 0, 100) : 0

interface LoudnessValueRowProps {
  label: string
  value: number
  unit: string
  tone?: string
}

const LoudnessValueRow = ({ label, value, unit, tone }: LoudnessValueRowProps) => (
  <div className="flex items-baseline justify-between gap-1 text-[11px]">
    <b>{label}</b>
    <span className={cx('font-mono tabular-nums', tone)}>
      {value > SILENCE ? value.toFixed(1) : '–∞'} <span className="text-[9px] text-muted">{unit}</span>
    </span>
  </div>
)

/** Loudness of what the preview plays against the project's target. */
export function LoudnessReadout() {
  const { getState } = useEditor()
  const { targetLUFS, truePeakLimit } = {
    ...DEFAULT_LOUDNESS_TARGET,
    ...useEditorSelector((state) => state.loudnessTarget),
  }
  const [measurement, setMeasurement] = useState<ReturnType<typeof measureMaster> | null>(null)
  useEffect(() => {
    // The volume is read anew whenever the meter asks, so moving the master fader needs no new
    // measurement. A missing volume counts as 100, a negative one as 0.
    const started = measureMaster(() => Math.max(0, (getState().masterVolume ?? 100) / 100))
    setMeasurement(started)
    // Without this the timer and the audio nodes would outlive the panel.
    return () => started.stop()
  }, [getState])
  const { momentary, shortTerm, integrated, truePeakDb } = useStoreSelector(measurement?.reading ?? SILENT)
  // Until there is a finite integrated value, the bar follows the short-term one.
  const shown = Number.isFinite(integrated) ? integrated : shortTerm
  const away = shown - targetLUFS
  // One unit either way counts as on target. With a target of -14, -15.5 is drawn dim, -14.5 in
  // the accent colour and -12.5 as an error.
  const fill = !Number.isFinite(shown) || away < -1 ? 'bg-text/40' : away > 1 ? 'bg-error' : 'bg-accent'
  return (
    <section aria-label="Lautheit" className="flex min-w-33 flex-1 flex-col gap-1.5 rounded-lg bg-text/4 p-2">
      <h3 className="font-semibold text-[11px]">Lautheit</h3>
      <LoudnessValueRow label="M" value={momentary} unit="LUFS" />
      <LoudnessValueRow label="S" value={shortTerm} unit="LUFS" />
      <LoudnessValueRow label="I" value={integrated} unit="LUFS" tone="text-accent" />
      <LoudnessValueRow
        label="TP"
        value={truePeakDb}
        unit="dBTP"
        tone={truePeakDb > truePeakLimit ? 'text-error' : undefined}
      />
      <div title={`Ziel ${targetLUFS} LUFS`} className="relative my-1 h-2 overflow-hidden rounded bg-text/10">
        <div className={cx('h-full', fill)} style={{ width: `${placeOf(shown)}%` }} />
        <div className="absolute inset-y-0 w-px bg-text" style={{ left: `${placeOf(targetLUFS)}%` }} />
      </div>
      <p className="text-[10px] text-muted">
        Ziel {targetLUFS} · {truePeakLimit} dBTP
      </p>
      <SmallButton className="mt-auto w-full" onClick={() => measurement?.reset()}>
        Zurücksetzen
      </SmallButton>
    </section>
  )
}
