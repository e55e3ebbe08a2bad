import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { formatSamples, formatTimecode, frameNumber, parseTimeInput } from '@/common/time'
import { TextEntry } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, usePlayheadText } from '@/ui/editor/state'
import { PlainButton } from '@/ui/shell/kit'

const DIGITS = '0 1 2 3 4 5 6 7 8 9'

interface FieldProps {
  label: string
  format(seconds: number): string
  fps: number
  onCycleMode(): void
}

function TimecodeField({ label, format, fps, onCycleMode }: FieldProps) {
  const { playhead } = useEditor()
  const text = usePlayheadText(format)
  const [isEditing, setEditing] = useState(false)
  const clicks = useRef(0)
  const restoreMode = () => {
    onCycleMode()
    onCycleMode()
  }
  if (!isEditing) {
    return (
      <PlainButton
        ref={text}
        title={`${label} — Click to cycle (TC / samples / frames). Double-click to edit.`}
        onClick={(event) => {
          if (event.detail > 1) return
          clicks.current++
          onCycleMode()
        }}
        onBlur={() => {
          clicks.current = 0
        }}
        onDoubleClick={() => {
          restoreMode()
          setEditing(true)
        }}
        // Who types a time after a click means this one, and the click was no wish for another unit. The field is
        // there before the digit arrives, which replaces all that stands in it.
        data-owns-keys={DIGITS}
        onKeyDown={({ key, ctrlKey, metaKey, altKey }) => {
          if (!/^\d$/.test(key) || ctrlKey || metaKey || altKey) return
          if (clicks.current === 1) restoreMode()
          flushSync(() => setEditing(true))
        }}
        className="h-7 min-w-[98px] rounded bg-surface px-2 font-mono text-[12px] tabular-nums will-change-transform"
      />
    )
  }
  return (
    <TextEntry
      initial={formatTimecode(playhead.getTime(), fps)}
      label={label}
      title="Type timecode (HH:MM:SS:FF / MM:SS.ms / seconds / 1500f) — Enter to seek, Esc to cancel"
      onCommit={(text) => {
        const seconds = parseTimeInput(text, fps)
        if (seconds !== null && Number.isFinite(seconds) && seconds >= 0) playhead.seek(seconds)
      }}
      onClose={() => {
        clicks.current = 0
        setEditing(false)
      }}
      className="h-7 w-[110px] px-2 font-mono text-[12px]"
    />
  )
}

const MODES = ['timecode', 'samples', 'frames'] as const
const LABELS = { timecode: 'Timecode', samples: 'Audio Samples', frames: 'Frames' }

/** The playhead's time in the chosen form. */
export function PlayheadTimecode() {
  const editor = useEditor()
  const fps = useEditorSelector((state) => state.fps) || 30
  const mode = useEditorSelector((state) => state.timelineDisplayMode) ?? 'timecode'
  const formatted = (time: number) =>
    mode === 'samples'
      ? formatSamples(time)
      : mode === 'frames'
        ? `${frameNumber(time, fps)} fr`
        : formatTimecode(time, fps)
  return (
    <TimecodeField
      label={LABELS[mode]}
      format={formatted}
      fps={fps}
      onCycleMode={() => {
        const current = editor.getState().timelineDisplayMode ?? 'timecode'
        const next = MODES[(MODES.indexOf(current) + 1) % MODES.length]!
        editor.dispatch({ type: 'SET_TIMELINE_DISPLAY_MODE', payload: { mode: next } })
      }}
    />
  )
}
