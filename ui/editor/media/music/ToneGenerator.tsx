/*
 * Lets the user set up a plain tone, listen to it and add it to the timeline. The dialog keeps all
 * settings in one state object, which the select fields, sliders and number fields change through
 * `change`. `useTonePreview` plays these settings through the Web Audio API, while confirming
 * stops the preview, hands the tone to `onAdd` and closes the dialog. The host ties this to the
 * editor: it supplies the playhead's time as the start and dispatches the finished tone.
 */
import { useEffect, useRef, useState } from 'react'
import type { ToneParams } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import {
  Button,
  DialogActions,
  DialogFooter,
  Icon,
  InlineNumberField,
  LabeledRow,
  Modal,
  SelectField,
  Slider,
} from '@/ui/shell/kit'

type Waveform = NonNullable<ToneParams['waveform']>

const TONE_WAVEFORMS: readonly { value: Waveform; label: string }[] = [
  { value: 'sine', label: 'Sinus' },
  { value: 'square', label: 'Rechteck' },
  { value: 'sawtooth', label: 'Sägezahn' },
  { value: 'triangle', label: 'Dreieck' },
]
/**
 * Values are strings because a select field reports strings; the dialog converts with `String` and
 * `Number` in both directions.
 */
const TONE_PRESETS = [
  { value: '440', label: '440 Hz (A4)' },
  { value: '1000', label: '1 kHz Test' },
  { value: '100', label: '100 Hz Bass' },
  { value: '262', label: '262 Hz (C4)' },
  { value: '523', label: '523 Hz (C5)' },
  { value: '2000', label: '2 kHz' },
]

/**
 * The finished tone, with times in seconds. Its amplitude is a factor, unlike that of
 * `ToneSettings`: 50 percent there becomes 0.5 here.
 */
interface Tone {
  start: number
  duration: number
  toneParams: Required<ToneParams>
}

interface ToneSettings {
  waveform: Waveform
  frequency: number
  /** Percent. */
  amplitude: number
  duration: number
}

/** Plays one tone at a time; a new one, or the end of the dialog, stops the last. */
function useTonePreview() {
  const [isPlaying, setPlaying] = useState(false)
  // A ref rather than state, so that `onended` and the cleanup see the context in use now and not
  // that of the render which created them.
  const current = useRef<AudioContext | null>(null)
  // Closing the context silences the tone and releases its audio resources. The ref is emptied
  // with it, since closing the same context twice would reject.
  const stop = () => {
    void current.current?.close()
    current.current = null
    setPlaying(false)
  }
  const play = ({ waveform, frequency, amplitude, duration }: ToneSettings) => {
    stop()
    const context = new AudioContext()
    const oscillator = new OscillatorNode(context, { type: waveform, frequency })
    // `connect` returns the node it was given, so the chain runs from oscillator through gain to
    // the output. A setting of 50 gives a gain of 0.5.
    oscillator.connect(new GainNode(context, { gain: amplitude / 100 })).connect(context.destination)
    oscillator.onended = () => {
      // The end of an earlier tone can be reported after a new one has begun. Without this
      // comparison it would stop the new one.
      if (current.current === context) stop()
    }
    oscillator.start()
    // Stop times count on the clock of the context, hence the sum and not the bare duration.
    oscillator.stop(context.currentTime + duration)
    current.current = context
    setPlaying(true)
  }
  // Runs when the component goes away. It closes the context without `stop`, as there is no state
  // left to set.
  useEffect(() => () => void current.current?.close(), [])
  return { isPlaying, play, stop }
}

interface ToneGeneratorDialogProps {
  onAdd: (tone: Tone) => void
  onClose: () => void
  /** Seconds. */
  currentTime?: number
}

/**
 * The limits are spread into both the slider and its number field, so the two cannot drift apart.
 * `as const` keeps the keys literal, which lets `tone[key]` be typed as a number.
 */
const RANGES = [
  { key: 'frequency', label: 'Frequenz', unit: ' Hz', min: 20, max: 20_000, step: 1 },
  { key: 'amplitude', label: 'Amplitude', unit: '%', min: 1, max: 100, step: 1 },
  { key: 'duration', label: 'Dauer', unit: 's', min: 0.1, max: 30, step: 0.1 },
] as const

export function ToneGeneratorDialog({ onAdd, onClose, currentTime = 0 }: ToneGeneratorDialogProps) {
  const [tone, setTone] = useState<ToneSettings>({
    waveform: 'sine',
    frequency: 440,
    amplitude: 50,
    duration: 2,
  })
  const preview = useTonePreview()
  // Merges into the latest state and not into that of this render, so that several changes before
  // the next render all survive.
  const change = (next: Partial<ToneSettings>) => setTone((current) => ({ ...current, ...next }))
  const { waveform, frequency, amplitude, duration } = tone
  const preset = String(frequency)
  // At 440 the matching preset is shown. Moving the slider to 441 matches none, and the select
  // gets the extra entry `Frei` to show instead.
  const isPreset = TONE_PRESETS.some(({ value }) => value === preset)
  const confirm = () => {
    preview.stop()
    onAdd({
      start: currentTime,
      duration,
      toneParams: { waveform, frequency, amplitude: amplitude / 100 },
    })
    onClose()
  }
  return (
    <Modal
      title="Tongenerator"
      icon="audio"
      width={380}
      onClose={onClose}
      footer={
        <DialogFooter>
          <DialogActions justify="between" onConfirm={confirm} confirmLabel="Zur Timeline hinzufügen">
            {preview.isPlaying ? (
              <Button variant="danger" size="md" onClick={preview.stop}>
                <Icon name="stop" size={16} />
                Stopp
              </Button>
            ) : (
              <Button variant="secondary" size="md" onClick={() => preview.play(tone)}>
                <Icon name="play" size={16} />
                Vorschau
              </Button>
            )}
          </DialogActions>
        </DialogFooter>
      }
    >
      <LabeledRow label="Wellenform">
        <SelectField
          aria-label="Wellenform"
          value={waveform}
          options={TONE_WAVEFORMS}
          onChange={({ target }) => change({ waveform: target.value as Waveform })}
        />
      </LabeledRow>
      <LabeledRow label="Preset">
        <SelectField
          aria-label="Preset"
          value={isPreset ? preset : ''}
          options={isPreset ? TONE_PRESETS : [{ value: '', label: 'Frei' }, ...TONE_PRESETS]}
          onChange={({ target }) => target.value && change({ frequency: Number(target.value) })}
        />
      </LabeledRow>
      {RANGES.map(({ key, label, unit, ...range }) => (
        <Slider
          key={key}
          label={label}
          value={tone[key]}
          {...range}
          onChange={(value) => change({ [key]: value })}
          className="pt-2"
          valueSlot={
            <InlineNumberField
              ariaLabel={`${label} als Zahl`}
              value={tone[key]}
              unit={unit}
              {...range}
              onChange={(value) => change({ [key]: value })}
            />
          }
        />
      ))}
    </Modal>
  )
}

/** From the menu: the tone begins where the playhead stands. */
export function ToneGeneratorHost({ onClose }: { onClose: () => void }) {
  const { dispatch, playhead } = useEditor()
  return (
    <ToneGeneratorDialog
      currentTime={playhead.getTime()}
      onAdd={(tone) => dispatch({ type: 'ADD_TONE_CLIP', payload: tone })}
      onClose={onClose}
    />
  )
}
