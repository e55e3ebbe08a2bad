import { useId } from 'react'
import type { SocialPlatform, SocialState } from '@/host/bridge'
import { ChoiceField, cx, FIELD_LABEL_CLASS, inputClass, TextInput } from '@/ui/shell/kit'
import { TITLE_LETTERS } from './films'
import { fittingVisibility, visibilityLabel } from './platforms'

export interface PostTexts {
  title: string
  description: string
  /** Null: nobody has chosen. */
  visibility: string | null
}

export const NO_TEXTS: PostTexts = { title: '', description: '', visibility: null }

export const postOrder = (platform: SocialPlatform, state: SocialState, path: string, texts: PostTexts) => ({
  platform,
  label: state.label,
  video: {
    filePath: path,
    title: texts.title.trim(),
    description: texts.description.trim(),
    visibility: fittingVisibility(state.visibilities, texts.visibility),
  },
})

interface PostFieldsProps {
  platform: SocialPlatform
  state: SocialState
  texts: PostTexts
  disabled: boolean
  /** Each of several films has a title of its own. */
  withoutTitle?: boolean
  onChange: (texts: PostTexts) => void
}

export function PostFields(props: PostFieldsProps) {
  const { platform, state, texts, disabled, withoutTitle = false, onChange } = props
  const textId = useId()
  const isYoutube = platform === 'youtube'
  const choices = state.visibilities.length > 0 ? state.visibilities : ['public']
  return (
    <>
      {!withoutTitle && (
        <TextInput
          label={isYoutube ? 'Titel' : 'Erste Zeile'}
          value={texts.title}
          maxLength={isYoutube ? TITLE_LETTERS : undefined}
          disabled={disabled}
          onChange={(title) => onChange({ ...texts, title })}
        />
      )}
      <div>
        <label className={FIELD_LABEL_CLASS} htmlFor={textId}>
          {isYoutube ? 'Beschreibung' : 'Text und Hashtags'}
        </label>
        <textarea
          id={textId}
          rows={3}
          value={texts.description}
          disabled={disabled}
          onChange={(event) => onChange({ ...texts, description: event.target.value })}
          className={cx(inputClass({ size: 'sm' }), 'h-auto! resize-y py-2')}
        />
      </div>
      <ChoiceField
        label="Sichtbarkeit"
        value={fittingVisibility(choices, texts.visibility)}
        options={choices.map((value) => ({ value, label: visibilityLabel(value) }))}
        disabled={disabled || choices.length < 2}
        onChange={(visibility) => onChange({ ...texts, visibility })}
      />
    </>
  )
}
