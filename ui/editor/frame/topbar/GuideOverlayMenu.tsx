import { type ActionType, actionWith } from '@/common/editing'
import {
  effectiveGuideAreas,
  GUIDE_AREA_OPTIONS,
  GUIDE_PRESETS,
  guidePresetIndex,
  nextGuidePreset,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { useDispatch, useEditorSelector } from '@/ui/editor/state'
import { IconButton, MenuButton } from '@/ui/shell/kit'

/** Guides over the program monitor: one button walks through the presets, its arrow picks single ones. */
export function GuideOverlayMenu() {
  const dispatch = useDispatch()
  const guides = useEditorSelector(
    ({ safeAreas, showSafeMargins, responsiveDesignMode, gridVisible, gridSnap }) => ({
      safeAreas,
      showSafeMargins,
      responsiveDesignMode,
      gridVisible,
      gridSnap,
    }),
    shallowEqual,
  )
  const current = GUIDE_PRESETS[guidePresetIndex(guides)]
  const next = nextGuidePreset(guides)
  const areas = effectiveGuideAreas(guides)
  const toggle = (type: ActionType, payload?: unknown) => () => dispatch(actionWith(type, payload))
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
            label,
            hint,
            checked: Boolean(areas[key]),
            onSelect: toggle('TOGGLE_SAFE_AREA', key),
          })),
          {
            label: 'Ankerpunkte',
            checked: Boolean(guides.responsiveDesignMode),
            onSelect: toggle('TOGGLE_RESPONSIVE_DESIGN_MODE'),
          },
          'divider',
          { label: 'Raster', checked: Boolean(guides.gridVisible), onSelect: toggle('TOGGLE_GRID') },
          {
            label: 'Am Raster ausrichten',
            checked: Boolean(guides.gridSnap),
            onSelect: toggle('TOGGLE_GRID_SNAP'),
          },
        ]}
      />
    </div>
  )
}
