/*
 * Provides the controls in the program monitor's title bar: zoom and region, comparison with a
 * reference picture, and the switch for the scopes. The first two read the editor state through
 * selectors and answer a choice with a dispatched action, so what they show as active comes from
 * the state and not from the menu. Two things take another path: drawing a region is started by
 * the shared `drawsRegion` value, and the scopes are part of the window's layout.
 */
import type { ActionPayload } from '@/common/editing'
import { PREVIEW_ZOOM_STEPS } from '@/common/view'
import { COMPARISONS, captureReference, drawsRegion, SnapshotMenu } from '@/ui/editor/preview'
import { useDispatch, useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { keyOf } from '@/ui/settings'
import {
  IconButton,
  MenuButton,
  MenuDivider,
  MenuHeading,
  MenuRow,
  menuItem,
  PopoverSurface,
  Slider,
  tickItem,
  usePopover,
} from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

/**
 * Sent with each fixed zoom step, so picking one also undoes an earlier shift of the picture.
 */
const CENTRED = { x: 0, y: 0 }

/**
 * Anything but a number means that the picture is fitted. Zoom in between the steps is rounded, so
 * 66.6 reads "67 %".
 */
const formatZoomLabel = (zoom: unknown) => (typeof zoom === 'number' ? `${Math.round(zoom)} %` : 'Einpassen')

export function PreviewZoomMenu() {
  const dispatch = useDispatch()
  const zoom = useEditorSelector((state) => state.previewZoom)
  const hasRegion = useEditorSelector((state) => Boolean(state.regionOfInterest))
  const isComposited = useEditorSelector((state) => state.gpuCompositor)
  // Returns the handler instead of dispatching, since the entries below are built during rendering
  // and must act only when chosen.
  const choose = (payload: ActionPayload<'SET_PREVIEW_ZOOM'>) => () =>
    dispatch({ type: 'SET_PREVIEW_ZOOM', payload })
  return (
    <MenuButton
      title="Zoomstufe des Programmmonitors (Strg+Mausrad)"
      aria-label="Zoomstufe des Programmmonitors"
      menuWidth={200}
      className="h-7 rounded-full px-2 text-xs hover:bg-text/10"
      entries={[
        { heading: 'Zoomstufe' },
        menuItem('Einpassen', 'fit_screen', choose('fit'), {
          hint: keyOf('view.programZoomFit'),
          active: typeof zoom !== 'number',
        }),
        'divider',
        ...PREVIEW_ZOOM_STEPS.map((step) => ({
          label: `${step} %`,
          hint: step === 100 ? keyOf('view.programZoom100') : undefined,
          active: zoom === step,
          onSelect: choose({ zoom: step, pan: CENTRED }),
        })),
        'divider',
        menuItem('Bereich eingrenzen', 'crop_free', () => {
          // The old region goes first, so a new one is drawn on the whole picture.
          dispatch({ type: 'SET_REGION_OF_INTEREST', payload: null })
          drawsRegion.set(true)
        }),
        hasRegion && {
          label: 'Bereich aufheben',
          onSelect: () => dispatch({ type: 'SET_REGION_OF_INTEREST', payload: null }),
        },
        tickItem('Mit der Grafikkarte zusammensetzen', isComposited, () =>
          dispatch({ type: 'TOGGLE_GPU_COMPOSITOR' }),
        ),
      ]}
    >
      {formatZoomLabel(zoom)}
    </MenuButton>
  )
}

/**
 * Off is a mode of its own with the value null, so one list of radio rows covers it too.
 */
const COMPARE_MODES = [{ value: null, label: 'Aus', icon: 'block' }, ...COMPARISONS]

export function CompareMenu() {
  const dispatch = useDispatch()
  // An unset mode becomes null, which is what the "Aus" row is compared with; undefined would
  // leave no row checked.
  const mode = useEditorSelector((state) => state.comparisonMode ?? null)
  const split = useEditorSelector((state) => state.comparisonSplit ?? 0.5)
  const hasReference = useEditorSelector((state) => Boolean(state.comparisonReferenceFrame))
  const { popover, trigger, close } = usePopover({ estimatedHeight: 280 })
  // The state holds a fraction and the slider whole percents: 0.5 is shown as 50, and moving it to
  // 35 dispatches 0.35. The slider's ends of 5 and 95 keep a strip of both pictures in view.
  const percent = Math.round(split * 100)

  // Closes the menu, takes the picture, stores it and makes sure that it can be seen.
  const setReference = async () => {
    // It lies over the picture.
    close()
    const frame = await captureReference()
    // A failed capture ends here, so an earlier reference and the chosen mode stay as they were.
    if (!frame) return globalToast.error('Das Vorschaubild konnte nicht aufgenommen werden.')
    dispatch({ type: 'SET_COMPARISON_REFERENCE', payload: { frame } })
    // Without a mode the new reference would not show, so the split view is turned on. A mode that
    // is already chosen is kept.
    if (!mode) dispatch({ type: 'SET_COMPARISON_MODE', payload: 'split' })
  }

  return (
    <>
      <IconButton
        {...trigger}
        icon="compare"
        size="xs"
        active={Boolean(mode)}
        title="Vergleichsansicht"
        aria-haspopup="menu"
      />
      <PopoverSurface popover={popover} width={224} role="menu" label="Vergleichsansicht">
        <MenuHeading>Vergleichsansicht</MenuHeading>
        {COMPARE_MODES.map(({ value, label, icon }) => (
          <MenuRow
            key={label}
            icon={icon}
            role="menuitemradio"
            aria-checked={value === mode}
            active={value === mode}
            onClick={() => dispatch({ type: 'SET_COMPARISON_MODE', payload: value })}
          >
            {label}
          </MenuRow>
        ))}
        {mode === 'split' && (
          <div className="px-3 py-1">
            <Slider
              label="Teilung"
              min={5}
              max={95}
              value={percent}
              valueSlot={<span className="text-muted text-xs">{percent} %</span>}
              onChange={(value) => dispatch({ type: 'SET_COMPARISON_SPLIT', payload: value / 100 })}
            />
          </div>
        )}
        <MenuDivider />
        <MenuRow icon="photo_camera" role="menuitem" onClick={() => void setReference()}>
          Referenzbild setzen
        </MenuRow>
        {hasReference && (
          <MenuRow
            icon="delete"
            role="menuitem"
            danger
            onClick={() => dispatch({ type: 'CLEAR_COMPARISON_REFERENCE' })}
          >
            Referenz löschen
          </MenuRow>
        )}
        <SnapshotMenu closeMenu={close} />
      </PopoverSurface>
    </>
  )
}

export function ScopesToggle() {
  const { updateLayout } = useEditor()
  // Visibility belongs to the layout, not to the project's state. An unset value counts as hidden,
  // and the click passes on just this one field.
  const visible = useEditorView((view) => Boolean(view.currentLayout.scopesVisible))
  return (
    <IconButton
      icon="monitoring"
      size="xs"
      title={visible ? 'Scopes ausblenden' : 'Scopes einblenden (Waveform, Parade, Vektorskop, Histogramm)'}
      pressed={visible}
      onClick={() => updateLayout({ scopesVisible: !visible })}
    />
  )
}
