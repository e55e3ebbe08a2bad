import { useEffect, useRef, useState } from 'react'
import type { ToneParams } from '@/common/project'
import type { DialogProps } from '@/ui/editor/features'
import { useEditor } from '@/ui/editor/state'
import { Button, ChoiceRow, choicesOf, DialogFooter, Icon, Modal, NumberSlider } from '@/ui/shell/kit'
import { playTone } from './preview'

const TONE_WAVEFORMS = choicesOf({
  sine: 'Sinus',
  square: 'Rechteck',
  sawtooth: 'Sägezahn',
  triangle: 'Dreieck',
})

const TONE_PRESETS = [
  { value: 440, label: '440 Hz (A4)' },
  { value: 1000, label: '1 kHz Test' },
  { value: 100, label: '100 Hz Bass' },
  { value: 262, label: '262 Hz (C4)' },
  { value: 523, label: '523 Hz (C5)' },
  { value: 2000, label: '2 kHz' },
]

/** Makes a test tone at the playhead, which can be heard first. */
export function ToneGeneratorDialog({ onClose }: DialogProps) {
  const { dispatch, playhead } = useEditor()
  const [waveform, setWaveform] = useState<ToneParams['waveform']>('sine')
  const [frequency, setFrequency] = useState(440)
  const [percent, setPercent] = useState(50)
  const [duration, setDuration] = useState(2)
  const [isPlaying, setPlaying] = useState(false)
  const end = useRef(() => {})
  useEffect(() => () => end.current(), [])

  const toneParams: ToneParams = { waveform, frequency, amplitude: percent / 100 }
  const play = () => {
    end.current()
    setPlaying(true)
    end.current = playTone(toneParams, duration, () => setPlaying(false))
  }
  const add = () => {
    end.current()
    dispatch({ type: 'ADD_TONE_CLIP', payload: { start: playhead.getEditTime(), duration, toneParams } })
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
          <Button
            variant={isPlaying ? 'danger' : 'secondary'}
            className="mr-auto"
            onClick={() => (isPlaying ? end.current() : play())}
          >
            <Icon name={isPlaying ? 'stop' : 'play'} size={16} />
            {isPlaying ? 'Stopp' : 'Vorschau'}
          </Button>
          <Button onClick={add}>Zur Timeline hinzufügen</Button>
        </DialogFooter>
      }
    >
      <ChoiceRow label="Wellenform" value={waveform} options={TONE_WAVEFORMS} onChange={setWaveform} />
      <ChoiceRow
        label="Preset"
        value={frequency}
        placeholder="Frei"
        options={TONE_PRESETS}
        onChange={(value) => setFrequency(Number(value))}
      />
      <NumberSlider
        label="Frequenz"
        unit=" Hz"
        min={20}
        max={20000}
        value={frequency}
        onChange={setFrequency}
      />
      <NumberSlider label="Amplitude" unit="%" min={1} value={percent} onChange={setPercent} />
      <NumberSlider
        label="Dauer"
        unit="s"
        min={0.1}
        max={30}
        step={0.1}
        value={duration}
        onChange={setDuration}
      />
    </Modal>
  )
}
