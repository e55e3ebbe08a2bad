/*
 * Offers the guides over the picture as a pair of buttons that share one selection from the editor
 * state. The first button shows the preset that matches this selection and dispatches the next
 * one; the second opens a menu whose ticks mirror the same values. Nothing is kept locally: each
 * click dispatches an action, and the new state comes back through the selector.
 */
import { generateId, pick } from '@/common/basics'
import { type ActionType, actionWith } from '@/common/editing'
import {
  canvasOf,
  effectiveGuideAreas,
  GUIDE_AREA_OPTIONS,
  GUIDE_PRESETS,
  guidePresetIndex,
  nextGuidePreset,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { IconButton, MenuButton, menuItem, tickItem } from '@/ui/shell/kit'

const CORNERS = {
  'top-left': 'oben links',
  'top-right': 'oben rechts',
  'bottom-left': 'unten links',
  'bottom-right': 'unten rechts',
}

/** Guides over the program monitor: one button walks through the presets, its arrow picks single ones. */
export function GuideOverlayMenu() {
  const dispatch = useDispatch()
  // The selector builds a new object on each run, so shallowEqual is needed to keep unrelated
  // state changes from rendering the menu again. canvasOf is spread in because addLine needs width
  // and height.
  const guides = useEditorSelector(
    (state) => ({
      ...pick(state, ['safeAreas', 'showSafeMargins', 'responsiveDesignMode', 'gridVisible', 'gridSnap']),
      lines: state.guides,
      ...canvasOf(state),
      timecode: state.showTimecodeOverlay,
      corner: state.timecodeOverlayPosition,
      captions: state.captionPreviewVisible,
      captionZone: Boolean(state.captionSafeZoneVisible),
      space: state.multiViewActive,
    }),
    shallowEqual,
  )
  // The guides may match no preset, and then current is undefined. The button falls back to the
  // grid icon and the label "Eigene", and counts as active because undefined is not 'off'.
  const current = GUIDE_PRESETS[guidePresetIndex(guides)]
  const next = nextGuidePreset(guides)
  const areas = effectiveGuideAreas(guides)
  const lines = guides.lines ?? []
  /** A new line appears in the middle; it is dragged to its place on the picture. */
  const addLine = (orientation: 'vertical' | 'horizontal') => {
    // A vertical line is placed along the width, a horizontal one along the height: on a canvas of
    // 1920 by 1080 they start at 960 and 540.
    const position = (orientation === 'vertical' ? guides.width : guides.height) / 2
    // SET_GUIDES carries the whole list, so the existing lines go along with the new one; an empty
    // list removes them all.
    dispatch({ type: 'SET_GUIDES', payload: [...lines, { id: generateId('guide'), orientation, position }] })
  }
  // Returns a handler instead of dispatching at once, so that it can be given to a menu entry
  // directly. The action type and payload are fixed when the entry is built.
  const choose = (type: ActionType, payload?: unknown) => () => dispatch(actionWith(type, payload))
  const toggle = (label: string, isOn: boolean | undefined, type: ActionType, payload?: unknown) =>
    tickItem(label, Boolean(isOn), choose(type, payload))
  // Two parts of the menu depend on the state: the entry that removes lines needs at least one
  // line, and the four timecode corners are listed only while the timecode is shown.
  return (
    <div className="flex items-center">
      <IconButton
        icon={current?.icon ?? 'grid_view'}
        active={current?.id !== 'off'}
        title={`Overlay: ${current?.label ?? 'Eigene'} — Klick: ${next.label}`}
        aria-label="Overlay wechseln"
        onClick={() => dispatch({ type: 'CYCLE_OVERLAY', payload: { areas: next.areas, pins: next.pins } })}
      />
      <MenuButton
        icon="expand_more"
        size="xs"
        iconSize={14}
        className="-ml-1.5 w-5!"
        align="left"
        menuWidth={220}
        title="Einzelne Overlays wählen"
        entries={[
          ...GUIDE_AREA_OPTIONS.map(({ key, label, hint }) => ({
            ...toggle(label, areas[key], 'TOGGLE_SAFE_AREA', key),
            hint,
          })),
          toggle('Ankerpunkte', guides.responsiveDesignMode, 'TOGGLE_RESPONSIVE_DESIGN_MODE'),
          'divider',
          toggle('Raster', guides.gridVisible, 'TOGGLE_GRID'),
          toggle('Am Raster ausrichten', guides.gridSnap, 'TOGGLE_GRID_SNAP'),
          'divider',
          menuItem('Senkrechte Hilfslinie', 'add', () => addLine('vertical')),
          menuItem('Waagerechte Hilfslinie', 'add', () => addLine('horizontal')),
          lines.length > 0 && menuItem('Hilfslinien entfernen', 'delete', choose('SET_GUIDES', [])),
          'divider',
          toggle('Untertitel', guides.captions, 'TOGGLE_CAPTION_PREVIEW'),
          toggle('Bereich der Untertitel', guides.captionZone, 'TOGGLE_CAPTION_SAFE_ZONE'),
          'divider',
          toggle('3D-Ansichten', guides.space, 'TOGGLE_MULTI_VIEW'),
          'divider',
          toggle('Timecode', guides.timecode, 'TOGGLE_TIMECODE_OVERLAY'),
          ...Object.entries(guides.timecode ? CORNERS : {}).map(([corner, label]) =>
            toggle(`Timecode ${label}`, guides.corner === corner, 'SET_TIMECODE_OVERLAY_POSITION', corner),
          ),
        ]}
      />
    </div>
  )
}
