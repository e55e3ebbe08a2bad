/*
 * Sets, shifts or normalises the gain of the selected clips that are heard. The two plain gain
 * modes work out a decibel figure for each clip and apply them all as one list of edits. The two
 * normalising modes hand the clips to levelClips, which has to measure them, so the dialog closes
 * itself only after that has ended. While such work runs for these clips the confirm button is
 * blocked, and closing the dialog stops it.
 */
import { useState } from 'react'
import { numberIn, tenths, withComma } from '@/common/basics'
import { DEFAULT_LOUDNESS_TARGET } from '@/common/project'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { HELD_BY_PEAKS, levelClips, levelWork } from '@/ui/editor/inspector'
import { stopLastingWork, useEditor, useEditorSelector, useLastingWork } from '@/ui/editor/state'
import { inputClass, Modal, NumberInput } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { gainActions, gainOf, heardClips, isBeyond } from './gain'

const LOUDEST_SO =
  'Lauter als +12 dB geht es so nicht. „Normalize Average to“ hebt leise Aufnahmen noch weiter an.'

const GAIN_MODES = [
  { key: 'set', label: 'Set Gain to', unit: 'dB', value: 0 },
  { key: 'adjust', label: 'Adjust Gain by', unit: 'dB', value: 0 },
  { key: 'normalizePeak', label: 'Normalize Max Peak to', unit: 'dBFS', value: -1 },
  { key: 'normalizeAvg', label: 'Normalize Average to', unit: 'LUFS', value: -14 },
] as const

export function AudioGainDialog({ onClose }: DialogProps) {
  const { apply, getState } = useEditor()
  const clips = useEditorSelector(heardClips, shallowEqual)
  const levels = clips.map(gainOf)
  const level = Math.max(...levels)
  // A recorder and the camera beside it keep their distance unless one says so.
  const isEven = levels.every((one) => one === level)
  // The levels count on the first render only: two clips at -6 dB open in "set", clips at 0 and -6
  // dB in "adjust". A later change of the selection leaves the mode alone.
  const [mode, setMode] = useState<(typeof GAIN_MODES)[number]['key']>(isEven ? 'set' : 'adjust')
  const { unit, value: initial } = GAIN_MODES.find(({ key }) => key === mode)!
  const [typed, setTyped] = useState<string | null>(null)
  // As long as nothing is typed (null), the field follows the mode: "set" shows the level of the
  // loudest clip, or 0 if all are silent at -∞. An emptied field is '' rather than null and so
  // stays empty.
  const value = typed ?? String(mode === 'set' && Number.isFinite(level) ? tenths(level) : initial)
  const work = levelWork(clips)
  const isMeasuring = useLastingWork(work) !== null
  // Leaves only after the hooks above have run: React needs the same hooks in each render, and the
  // selection can become empty while the dialog is open.
  if (clips.length === 0)
    return (
      <Modal title="Audio Gain" onClose={onClose}>
        Dazu braucht es einen ausgewählten Clip mit Ton.
      </Modal>
    )

  const confirm = async () => {
    const wanted = numberIn(value) ?? initial
    if (mode === 'set' || mode === 'adjust') {
      // With levels of 0 and -6 dB and 3 typed, "set" gives 3 and 3, "adjust" 3 and -3.
      const gains = levels.map((one) => (mode === 'set' ? wanted : one + wanted))
      apply(clips.flatMap((one, i) => gainActions(one, gains[i]!)))
      if (clips.some((one, i) => isBeyond(one, gains[i]!))) globalToast.info(LOUDEST_SO)
      onClose()
      return
    }
    // What the project sets overrides the defaults field by field. Only the average mode needs
    // this limit, since lifting a clip to a LUFS value lifts its peaks as well; in the peak mode
    // the typed value is the limit itself.
    const { truePeakLimit } = { ...DEFAULT_LOUDNESS_TARGET, ...getState().loudnessTarget }
    const { failures, isHeld } = await levelClips(
      clips,
      mode === 'normalizePeak' ? { maxPeak: wanted } : { targetLUFS: wanted, maxPeak: truePeakLimit },
    )
    if (failures) globalToast.error(`Nicht gemessen: ${failures}`)
    if (isHeld) globalToast.info(HELD_BY_PEAKS)
    onClose()
  }
  return (
    <Modal
      title="Audio Gain"
      subtitle={`Current level: ${Number.isFinite(level) ? withComma(level, 1) : '-∞'} dB`}
      onClose={() => {
        stopLastingWork(work)
        onClose()
      }}
      confirmLabel={isMeasuring ? 'Wird gemessen…' : 'OK'}
      confirmDisabled={isMeasuring}
      onConfirm={() => void confirm()}
    >
      {GAIN_MODES.map(({ key, label }) => (
        <div key={key} className="flex h-9 items-center gap-2 text-[13px]">
          <label className="flex flex-1 items-center gap-2">
            <input
              type="radio"
              name="gain"
              checked={mode === key}
              onChange={() => {
                setMode(key)
                // A number typed as dB must not be taken over as LUFS, so the field goes back to
                // the preset of the new mode.
                setTyped(null)
              }}
            />
            {label}
          </label>
          {mode === key && (
            <>
              <NumberInput
                autoFocus
                step={0.1}
                aria-label={label}
                value={value}
                onFocus={(event) => event.target.select()}
                onChange={(event) => setTyped(event.target.value)}
                className={`${inputClass({ size: 'sm', fullWidth: false })} w-20`}
              />
              <span className="w-9 text-muted text-xs">{unit}</span>
            </>
          )}
        </div>
      ))}
    </Modal>
  )
}
