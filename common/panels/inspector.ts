import { mapValues } from '@/common/basics'
import { CLIP_KINDS, type ClipTab, clipTypesThatAre } from '@/common/project'

export interface InspectorTab {
  id: string
  name: string
  icon?: string
  /** Only for clips that take colour grading. */
  colorTab?: boolean
}

export const INSPECTOR_CATEGORIES = [
  { id: 'video', name: 'Video', icon: 'video' },
  { id: 'audio', name: 'Audio', icon: 'audio' },
  { id: 'speed', name: 'Geschwindigkeit', icon: 'play' },
  { id: 'animation', name: 'Animation', icon: 'transitions' },
] as const satisfies readonly InspectorTab[]

/** Text clips have tabs of their own, shape clips an inspector of their own. */
export const TEXT_SUBCATEGORIES = '__text_subcategories__'
export const SHAPE_INSPECTOR = '__shape_inspector__'
/** Clips that lay a look over the film have nothing else to set. */
export const LOOK_INSPECTOR = '__look_inspector__'

const PLACES: Readonly<Partial<Record<ClipTab, string>>> = {
  text: TEXT_SUBCATEGORIES,
  shape: SHAPE_INSPECTOR,
  look: LOOK_INSPECTOR,
}

export const INSPECTOR_TABS_BY_CLIP_TYPE: Readonly<Record<string, readonly string[]>> = mapValues(
  CLIP_KINDS,
  ({ tabs }) => tabs.map((tab) => PLACES[tab] ?? tab),
)

export const VIDEO_SUBTABS = [
  { id: 'simple', name: 'Einfach', icon: 'image' },
  { id: 'effekte', name: 'Effekte', icon: 'effects', colorTab: true },
  { id: 'layer', name: 'Layer', icon: 'adjustment' },
  { id: 'quality', name: 'Qualität', icon: 'star' },
  { id: 'frame', name: 'Frame', icon: 'crop' },
  { id: 'styles', name: 'Styles', icon: 'sparkles', colorTab: true },
] as const satisfies readonly InspectorTab[]

export const AUDIO_SUBTABS = [
  { id: 'einfach', name: 'Einfach', icon: 'volume' },
  { id: 'optimierung', name: 'Optimierung', icon: 'sparkles' },
] as const satisfies readonly InspectorTab[]

export const SPEED_PANEL_TABS = [
  { id: 'standard', name: 'Standard', icon: 'rate-stretch' },
  { id: 'transitions', name: 'Geschwindigkeitseffekte', icon: 'transitions' },
] as const satisfies readonly InspectorTab[]

export const TEXT_SUBTABS = [
  { id: 'inhalt', name: 'Inhalt' },
  { id: 'stil', name: 'Stil' },
  { id: 'animation', name: 'Animation' },
  { id: 'animator', name: 'Animator' },
  { id: 'effekte', name: 'Effekte' },
] as const satisfies readonly InspectorTab[]

export const SHAPE_SUBTABS = [
  { id: 'form', name: 'Form' },
  { id: 'pfad', name: 'Pfad' },
  { id: 'wirkung', name: 'Wirkung' },
  { id: 'bewegung', name: 'Bewegung' },
  { id: 'effekte', name: 'Effekte' },
  { id: 'styles', name: 'Styles' },
] as const satisfies readonly InspectorTab[]

export const COLORABLE_CLIP_TYPES: ReadonlySet<string> = new Set(clipTypesThatAre('graded'))

export const ANIMATION_CATEGORIES = [
  { id: 'einblenden', name: 'Einblenden', icon: 'transitions' },
  { id: 'ausblenden', name: 'Ausblenden', icon: 'transitions' },
  { id: 'kombo', name: 'Kombo', icon: 'effects' },
  { id: 'schleife', name: 'Schleife', icon: 'effects' },
  { id: 'uebergang', name: 'Übergang', icon: 'transitions' },
] as const satisfies readonly InspectorTab[]

export const INSPECTOR_TABS = {
  video: VIDEO_SUBTABS,
  audio: AUDIO_SUBTABS,
  speed: SPEED_PANEL_TABS,
  animation: ANIMATION_CATEGORIES,
  [TEXT_SUBCATEGORIES]: TEXT_SUBTABS,
  [SHAPE_INSPECTOR]: SHAPE_SUBTABS,
  [LOOK_INSPECTOR]: [],
} as const satisfies Record<string, readonly InspectorTab[]>

export type InspectorCategory = keyof typeof INSPECTOR_TABS
export type TabOf<Category extends InspectorCategory> = (typeof INSPECTOR_TABS)[Category][number]['id']

/** A place of the inspector; one that isn't there can't be named. */
export type InspectorPlace = {
  [Category in InspectorCategory]: { category: Category; tab?: TabOf<Category> }
}[InspectorCategory]

/** The tabs of the window's right panel. */
export type SidePanelKey = 'inspector' | 'ai' | 'projekt' | 'history' | 'mixer'

/** The colours that the HSL settings tell apart. */
export const HSL_COLOR_RANGES = [
  { id: 'rot', name: 'Rot', color: '#ef4444' },
  { id: 'orange', name: 'Orange', color: '#f97316' },
  { id: 'gelb', name: 'Gelb', color: '#eab308' },
  { id: 'gruen', name: 'Grün', color: '#22c55e' },
  { id: 'cyan', name: 'Cyan', color: '#06b6d4' },
  { id: 'blau', name: 'Blau', color: '#3b82f6' },
  { id: 'violett', name: 'Violett', color: '#8b5cf6' },
  { id: 'magenta', name: 'Magenta', color: '#ec4899' },
] as const

/** Degrees; the custom range has the user's hue as its centre. */
export const HSL_HUE_RANGES: Readonly<Record<string, { center: number; width: number }>> = {
  rot: { center: 0, width: 30 },
  orange: { center: 30, width: 15 },
  gelb: { center: 60, width: 30 },
  gruen: { center: 120, width: 60 },
  cyan: { center: 180, width: 30 },
  blau: { center: 240, width: 30 },
  violett: { center: 285, width: 30 },
  magenta: { center: 330, width: 30 },
  custom: { center: 0, width: 20 },
}
