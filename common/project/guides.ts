import type { EditorState } from './editorState'
import type { SafeArea } from './state'

type GuideAreas = Record<SafeArea, boolean>

export const GUIDE_AREA_OPTIONS: readonly { key: SafeArea; label: string; hint?: string }[] = [
  { key: 'actionSafe', label: 'Action-Safe', hint: '90 %' },
  { key: 'titleSafe', label: 'Title-Safe', hint: '80 %' },
  { key: 'ruleOfThirds', label: 'Drittel-Raster' },
  { key: 'centerCross', label: 'Mittelkreuz' },
]

interface GuidePreset {
  id: string
  label: string
  icon: string
  areas: GuideAreas
  /** Anchor points of responsive layers. */
  pins: boolean
}

const areas = (...on: SafeArea[]): GuideAreas => ({
  actionSafe: on.includes('actionSafe'),
  titleSafe: on.includes('titleSafe'),
  ruleOfThirds: on.includes('ruleOfThirds'),
  centerCross: on.includes('centerCross'),
})

/** In the order in which the overlay button walks through them. */
export const GUIDE_PRESETS: readonly GuidePreset[] = [
  { id: 'off', label: 'Aus', icon: 'grid_view', areas: areas(), pins: false },
  {
    id: 'thirds',
    label: 'Drittel',
    icon: 'grid_view',
    areas: areas('ruleOfThirds', 'centerCross'),
    pins: false,
  },
  {
    id: 'safe',
    label: 'Safe-Areas',
    icon: 'crop_free',
    areas: areas('actionSafe', 'titleSafe'),
    pins: false,
  },
  { id: 'pins', label: 'Ankerpunkte', icon: 'fit_screen', areas: areas(), pins: true },
]

type GuideState = Pick<EditorState, 'showSafeMargins' | 'responsiveDesignMode'> & {
  safeAreas?: Partial<GuideAreas>
}

export const effectiveGuideAreas = ({ showSafeMargins, safeAreas }: GuideState): Partial<GuideAreas> =>
  showSafeMargins ? areas('actionSafe', 'titleSafe') : (safeAreas ?? {})

/** −1 when the guides are a mix of the user's own. */
export function guidePresetIndex(state: GuideState): number {
  const shown = effectiveGuideAreas(state)
  return GUIDE_PRESETS.findIndex(
    (preset) =>
      preset.pins === Boolean(state.responsiveDesignMode) &&
      GUIDE_AREA_OPTIONS.every(({ key }) => preset.areas[key] === Boolean(shown[key])),
  )
}

export const nextGuidePreset = (state: GuideState): GuidePreset =>
  GUIDE_PRESETS[(guidePresetIndex(state) + 1) % GUIDE_PRESETS.length]!
