import { storedList } from '@/common/basics'
import {
  type ClipProps,
  type PropertyRow,
  TEXT_LOOK,
  type TextLook,
  type TextLookRow,
  textLookWhere,
} from '@/common/project'
import { textShadowOffset } from '@/common/text'

/** The look of a text, as a style keeps it. */
export type TextStyleConfig = Omit<TextLook, 'fontWeight' | 'textEffect'> & {
  fontWeight?: number | string
  textEffect?: string | null
}

export interface TextStylePreset {
  id: string
  name: string
  category: string
  previewLabel?: string
  isUserPreset?: boolean
  config: TextStyleConfig
}

const LOOK = textLookWhere(({ isPlace }) => !isPlace)

/** What a style sets on a text. A shadow told by its distance would hide the style's own. */
export function textStyleToStyleProps(config: TextStyleConfig): ClipProps {
  const set = LOOK.flatMap((name) => {
    const { unnamed }: PropertyRow & TextLookRow = TEXT_LOOK[name]
    const value = config[name] === '' || config[name] === null ? undefined : config[name]
    return value === undefined && unnamed === undefined ? [] : [[name, value ?? unnamed]]
  })
  return {
    ...Object.fromEntries(set),
    shadowDistance: undefined,
    textWidth: undefined,
    textHeight: undefined,
  }
}

/** The look as it is drawn, also where nothing was set. */
export function captureTextStyle(props: ClipProps = {}): TextStyleConfig {
  const [shadowX, shadowY] = textShadowOffset(props)
  const drawn: ClipProps = { ...props, shadowX, shadowY }
  return Object.fromEntries(LOOK.map((name) => [name, drawn[name] ?? TEXT_LOOK[name].initial]))
}

const USER_TEXT_STYLES_KEY = 'zerquilling_user_text_styles'

export const loadUserTextStyles = (): TextStylePreset[] => storedList(USER_TEXT_STYLES_KEY)

const write = (styles: TextStylePreset[]) =>
  localStorage.setItem(USER_TEXT_STYLES_KEY, JSON.stringify(styles))

export const saveUserTextStyle = (style: Pick<TextStylePreset, 'name' | 'config'>) =>
  write([
    ...loadUserTextStyles(),
    { ...style, id: `user-${Date.now()}`, category: 'custom', isUserPreset: true },
  ])

export const deleteUserTextStyle = (id: string) =>
  write(loadUserTextStyles().filter((style) => style.id !== id))
