import { FixedSection } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { useClip, useClipTime } from '../panel/ClipContext'
import { WordsField } from './WordsField'

/** What the title says. */
export function TextContentSection() {
  const { dispatch } = useEditor()
  const { clip } = useClip()
  const time = useClipTime()
  return (
    <FixedSection title="Text" icon="text">
      <WordsField
        clip={clip}
        time={time}
        label="Text"
        onWrite={({ id: clipId, props: was }, text) => {
          const { wordStyles, wordTimes, wordActive, language } = was ?? {}
          const props = { text, title: text, wordStyles, wordTimes, wordActive, language }
          dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId, props, time } })
        }}
      />
    </FixedSection>
  )
}
