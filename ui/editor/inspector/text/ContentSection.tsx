import { textOf } from '@/common/text'
import { FixedSection } from '@/ui/editor/kit'
import { useClip, useClipTime } from '../panel/ClipContext'

const MOST_ROWS = 8

/** What the title says. */
export function TextContentSection() {
  const { clip, changeProps } = useClip()
  const text = textOf(clip, useClipTime())
  return (
    <FixedSection title="Text" icon="text">
      <textarea
        aria-label="Text"
        placeholder="Text eingeben…"
        value={text}
        rows={Math.min(MOST_ROWS, Math.max(2, text.split('\n').length))}
        onChange={({ target }) => changeProps({ text: target.value, title: target.value })}
        className="w-full resize-y rounded-lg border border-transparent bg-text/5 px-2.5 py-2 text-[13px] leading-5 outline-none placeholder:text-muted hover:bg-text/8 focus:border-accent"
      />
    </FixedSection>
  )
}
