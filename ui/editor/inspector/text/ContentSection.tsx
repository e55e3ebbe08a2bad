import { FixedSection } from '@/ui/editor/kit'
import { useClip, useClipTime } from '../panel/ClipContext'
import { WordsField } from './WordsField'

/** What the title says. */
export function TextContentSection() {
  const { clip, changeProps } = useClip()
  const time = useClipTime()
  return (
    <FixedSection title="Text" icon="text">
      <WordsField
        clip={clip}
        time={time}
        label="Text"
        onWrite={({ props }, text) => {
          const { wordStyles, wordTimes, wordActive, language } = props ?? {}
          changeProps({ text, title: text, wordStyles, wordTimes, wordActive, language })
        }}
      />
    </FixedSection>
  )
}
