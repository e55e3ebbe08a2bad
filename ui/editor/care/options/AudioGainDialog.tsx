import { useState } from 'react'
import { clipAudioSourceSpan, soundSourceOf } from '@/common/audio'
import { clamp, withComma } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import type { MediaItem, TimelineClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { DialogActions, inputClass, Modal, NumberInput } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { heardClips, setVolumeOf, volumeAction } from './gain'
import { dbToVolumePercent, volumePercentToDb } from './rules'

export const GAIN_MODES = [
  { key: 'set', label: 'Set Gain to', unit: 'dB', value: 0 },
  { key: 'adjust', label: 'Adjust Gain by', unit: 'dB', value: 0 },
  { key: 'normalizePeak', label: 'Normalize Max Peak to', unit: 'dBFS', value: -1 },
  { key: 'normalizeAvg', label: 'Normalize Average to', unit: 'LUFS', value: -14 },
] as const
type GainMode = (typeof GAIN_MODES)[number]['key']

/** How loud the clip's own stretch is, before its volume. */
async function measure(clip: TimelineClip, media?: MediaItem): Promise<{ peak: number; average: number }> {
  const { path, begins } = soundSourceOf(clip, media)
  if (!path) throw new Error('Der Clip hat keine Tondatei.')
  const { start, end } = clipAudioSourceSpan(clip, media)
  const answer = await globalThis.desktopApi!.ffmpeg.measureLoudness(path, {
    startS: Math.max(0, start - begins),
    endS: Math.max(0, end - begins),
  })
  if (!answer.success) throw new Error(answer.error)
  return { peak: answer.peakDb, average: answer.lufs }
}

export function AudioGainDialog({ onClose }: DialogProps) {
  const { apply, getState } = useEditor()
  const clips = useEditorSelector(heardClips, shallowEqual)
  const [clip] = clips
  const level = volumePercentToDb(clip ? setVolumeOf(clip) : 100)
  const rounded = Math.round(level * 10) / 10
  const [mode, setMode] = useState<GainMode>('set')
  const [value, setValue] = useState(String(Number.isFinite(rounded) ? rounded : 0))
  const [busy, setBusy] = useState(false)
  if (!clip)
    return (
      <Modal title="Audio Gain" onClose={onClose}>
        Dazu braucht es einen ausgewählten Clip mit Ton.
      </Modal>
    )

  const gainFor = async (one: TimelineClip, wanted: number) => {
    if (mode === 'set') return wanted
    if (mode === 'adjust') return volumePercentToDb(setVolumeOf(one)) + wanted
    const found = await measure(
      one,
      getState().media.find(({ id }) => id === one.mediaId),
    )
    return wanted - (mode === 'normalizePeak' ? found.peak : found.average)
  }
  const confirm = async () => {
    setBusy(true)
    try {
      const wanted = Number(value.replace(',', '.')) || 0
      const actions: EditorAction[] = []
      for (const one of clips) {
        const volume = clamp(dbToVolumePercent(await gainFor(one, wanted)), 0, 400)
        actions.push(volumeAction(one, volume))
      }
      apply(actions)
      onClose()
    } catch (error) {
      globalToast.error(`Die Lautstärke konnte nicht gemessen werden: ${(error as Error).message}`)
      setBusy(false)
    }
  }
  const { unit } = GAIN_MODES.find(({ key }) => key === mode)!
  return (
    <Modal
      title="Audio Gain"
      subtitle={`Current level: ${Number.isFinite(level) ? withComma(level, 1) : '-∞'} dB`}
      busy={busy}
      onClose={onClose}
      footer={<DialogActions confirmDisabled={busy} onCancel={onClose} onConfirm={() => void confirm()} />}
    >
      {GAIN_MODES.map(({ key, label, value: initial }) => (
        <div key={key} className="flex h-9 items-center gap-2 text-[13px]">
          <label className="flex flex-1 items-center gap-2">
            <input
              type="radio"
              name="gain"
              checked={mode === key}
              onChange={() => {
                setMode(key)
                setValue(String(key === 'set' && Number.isFinite(rounded) ? rounded : initial))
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
                onChange={(event) => setValue(event.target.value)}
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
