import { useRef } from 'react'
import type { TimelineClip } from '@/common/project'
import { textOf, withText } from '@/common/text'

const MOST_ROWS = 8

interface WordsFieldProps {
  clip: TimelineClip
  /** Seconds after its start. */
  time?: number
  label: string
  onWrite: (written: TimelineClip, text: string) => void
}

/** What a clip says. Words that are typed anew, letter by letter, have the times and looks of those before. */
export function WordsField({ clip, time, label, onWrite }: WordsFieldProps) {
  const begun = useRef(clip)
  const text = textOf(clip, time)
  return (
    <textarea
      aria-label={label}
      placeholder="Text eingeben…"
      value={text}
      rows={Math.min(MOST_ROWS, Math.max(2, text.split('\n').length))}
      onFocus={() => void (begun.current = clip)}
      onChange={({ target }) => onWrite(withText(begun.current, target.value, time), target.value)}
      className="w-full resize-y rounded-lg border border-transparent bg-text/5 px-2.5 py-2 text-[13px] leading-5 outline-none placeholder:text-muted hover:bg-text/8 focus:border-accent"
    />
  )
}
