import type { EditorState } from './editorState'
import type { SafeArea } from './state'

type GuideAreas = Record<SafeArea, boolean>

export const GUIDE_AREA_OPTIONS: readonly { key: SafeArea; label: string; hint?: string }[] = [
  { key: 'actionSafe', label: 'Action-Safe', hint: '90 %' },
  { key: 'titleSafe', label: 'Title-Safe', hint: '80 %' },
  { key: 'ruleOfThirds', label: 'Drittel-Raster' },
  { key: 'centerCross', label: 'Mittelkreuz' },
]

const areas = (...on: SafeArea[]) =>
  Object.fromEntries(GUIDE_AREA_OPTIONS.map(({ key }) => [key, on.includes(key)])) as GuideAreas

/** With `pins` the anchor points of responsive layers are shown. */
const preset = (id: string, label: string, icon: string, on: SafeArea[] = [], pins = false) => {
  return { id, label, icon, areas: areas(...on), pins }
}

/** In the order in which the overlay button walks through them. */
export const GUIDE_PRESETS = [
  preset('off', 'Aus', 'grid_view'),
  preset('thirds', 'Drittel', 'grid_view', ['ruleOfThirds', 'centerCross']),
  preset('safe', 'Safe-Areas', 'crop_free', ['actionSafe', 'titleSafe']),
  preset('pins', 'Ankerpunkte', 'fit_screen', [], true),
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
    ({ pins, areas }) =>
      pins === Boolean(state.responsiveDesignMode) &&
      GUIDE_AREA_OPTIONS.every(({ key }) => areas[key] === Boolean(shown[key])),
  )
}

export const nextGuidePreset = (state: GuideState) =>
  GUIDE_PRESETS[(guidePresetIndex(state) + 1) % GUIDE_PRESETS.length]!
