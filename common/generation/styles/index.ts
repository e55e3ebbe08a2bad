/*
 * Joins the groups of styles into one list and looks styles up by id. Each style gets the local
 * engines behind its own preferences, so its own choices rank before the shared ones. The styles
 * are copied for this, so the groups' own lists stay as they were.
 */
import { ANIMATION_STYLES } from './animation'
import { ART_STYLES } from './art'
import { FILM_STYLES } from './film'
import { GRAPHIC_STYLES } from './graphic'
import { ILLUSTRATION_STYLES } from './illustration'
import { RETRO_STYLES } from './retro'
import { STYLE_CATEGORIES, type VideoStyle } from './types'

export { STYLE_CATEGORIES, type StyleLook, type VideoStyle } from './types'

/** They can do every style, and cost nothing. */
const LOCAL_ENGINES = [
  'ltx-2.5-local',
  'wan-2.2-14b-local',
  'wan-2.2-s2v-local',
  'hunyuan-1.5-local',
  'wan-2.2-5b-local',
  'wan-vace-1.3b-local',
]

/** The first one stands in for a style that is gone. */
export const VIDEO_STYLES: readonly VideoStyle[] = [
  ...FILM_STYLES,
  ...RETRO_STYLES,
  ...ANIMATION_STYLES,
  ...ILLUSTRATION_STYLES,
  ...ART_STYLES,
  ...GRAPHIC_STYLES,
].map((style) => ({ ...style, prefer: [...style.prefer, ...LOCAL_ENGINES] }))

/**
 * Ids have to be unique, since the first match wins.
 */
export const styleById = (id?: string | null): VideoStyle | null =>
  VIDEO_STYLES.find((style) => style.id === id) ?? null

export const styleCategoryLabel = (style?: Pick<VideoStyle, 'category'> | null): string =>
  STYLE_CATEGORIES.find(({ id }) => id === style?.category)?.label ?? ''
