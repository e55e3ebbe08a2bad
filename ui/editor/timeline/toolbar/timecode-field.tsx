import { useState } from 'react'
import { formatSamples, formatTimecode, formatTimeDisplay, parseTimeInput } from '@/common/time'
import { useEditor, useEditorSelector, usePlayheadTime } from '@/ui/editor/state'

interface FieldProps {
  value: number
  label: string
  displayText: string
  fps: number
  onCycleMode(): void
  onSeek(seconds: number): void
}

export function TimecodeField({ value, label, displayText, fps, onCycleMode, onSeek }: FieldProps) {
  const [text, setText] = useState<string | null>(null)
  if (text === null) {
    return (
      <button
        type="button"
        title={`${label} — Click to cycle (TC / samples / frames). Double-click to edit.`}
        onClick={(event) => event.detail < 2 && onCycleMode()}
        onDoubleClick={() => {
          onCycleMode()
          onCycleMode()
          setText(formatTimecode(value, fps))
        }}
        className="h-7 min-w-[98px] rounded bg-surface px-2 font-mono text-[12px] tabular-nums"
      >
        {displayText}
      </button>
    )
  }
  const commit = () => {
    const seconds = parseTimeInput(text, fps)
    if (seconds !== null && Number.isFinite(seconds) && seconds >= 0) onSeek(seconds)
    setText(null)
  }
  return (
    <input
      autoFocus
      value={text}
      title="Type timecode (HH:MM:SS:FF / MM:SS.ms / seconds / 1500f) — Enter to seek, Esc to cancel"
      aria-label={label}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setText(event.target.value)}
      onBlur={commit}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') setText(null)
      }}
      className="h-7 w-[110px] rounded border border-accent bg-surface px-2 font-mono text-[12px] outline-none"
    />
  )
}

const MODES = ['timecode', 'samples', 'frames'] as const
const LABELS = { timecode: 'Timecode', samples: 'Audio Samples', frames: 'Frames' }

/** The playhead's time in the chosen form; the only part of the toolbar that follows every frame. */
export function PlayheadTimecode() {
  const editor = useEditor()
  const time = usePlayheadTime()
  const fps = useEditorSelector((state) => state.fps) || 30
  const mode = useEditorSelector((state) => state.timelineDisplayMode) ?? 'timecode'
  const format = useEditorSelector((state) => state.timecodeFormat) ?? 'nonDropFrame'
  const text =
    mode === 'samples'
      ? formatSamples(time)
      : mode === 'frames'
        ? `${formatTimeDisplay(time, fps, 'frames')} fr`
        : formatTimeDisplay(time, fps, format)
  return (
    <TimecodeField
      value={time}
      label={LABELS[mode]}
      displayText={text}
      fps={fps}
      onSeek={editor.playhead.seek}
      onCycleMode={() => {
        const current = editor.getState().timelineDisplayMode ?? 'timecode'
        const next = MODES[(MODES.indexOf(current) + 1) % MODES.length]
        editor.dispatch({ type: 'SET_TIMELINE_DISPLAY_MODE', payload: { mode: next } })
      }}
    />
  )
}
