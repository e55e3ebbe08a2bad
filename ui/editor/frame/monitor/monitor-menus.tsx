/*
 * Lets the user set the preview's zoom, compare it with a reference picture and show the scopes.
 * What is chosen lives in the editor's state or layout: the menus read it through selectors and
 * send changes back by dispatch or updateLayout, keeping only their open state to themselves. The
 * reference picture is captured from the page at the moment of the click and goes into the state
 * as a data address.
 */
import { DropdownPanel, MenuDivider, MenuHeading, useMenu } from '@/ui/editor/kit'
import {
  PREVIEW_ZOOM_STEPS,
  useDispatch,
  useEditor,
  useEditorSelector,
  useEditorView,
} from '@/ui/editor/state'
import { IconButton, MenuRow, Slider } from '@/ui/shell/kit'
import { capturePreviewFrame } from './capture'

const CENTRED = { x: 0, y: 0 }
/**
 * Looked up by zoom step. A step without an entry gives undefined, for which Hint draws nothing.
 */
const STEP_HINTS: Record<number, string> = { 100: 'Strg+⇧+1' }
const MENU_CLASS = 'max-h-[70vh] overflow-y-auto'

/**
 * Anything but a number counts as fitted, so 66.7 reads "67 %" and 'fit' reads "Einpassen".
 */
export const formatZoomLabel = (zoom: unknown) =>
  typeof zoom === 'number' ? `${Math.round(zoom)} %` : 'Einpassen'

const Hint = ({ children }: { children?: string }) =>
  children ? <span className="ml-auto pl-3 text-[11px] text-muted">{children}</span> : null

export function PreviewZoomMenu() {
  const dispatch = useDispatch()
  const zoom = useEditorSelector((state) => state.previewZoom)
  const { open, toggle, close, rootRef } = useMenu()
  // The payload has two shapes: the word 'fit', or an object with zoom and pan. A fixed step is
  // sent with the pan at 0, 0, so an earlier shift of the picture does not carry over.
  const choose = (payload: unknown) => {
    dispatch({ type: 'SET_PREVIEW_ZOOM', payload })
    close()
  }
  return (
    <div ref={rootRef} className="relative">
      <button
        type="button"
        title="Zoomstufe des Programmmonitors (Strg+Mausrad)"
        aria-label="Zoomstufe des Programmmonitors"
        aria-expanded={open}
        aria-haspopup="menu"
        onClick={toggle}
        className="h-7 rounded-md px-2 text-xs hover:bg-surface-3"
      >
        {formatZoomLabel(zoom)}
      </button>
      {open && (
        <DropdownPanel width={176} className={MENU_CLASS} label="Zoomstufe">
          <MenuHeading>Zoomstufe</MenuHeading>
          <MenuRow
            icon="fit_screen"
            role="menuitemradio"
            aria-checked={typeof zoom !== 'number'}
            active={typeof zoom !== 'number'}
            onClick={() => choose('fit')}
          >
            Einpassen
            <Hint>Strg+⇧+0</Hint>
          </MenuRow>
          <MenuDivider />
          {PREVIEW_ZOOM_STEPS.map((step) => (
            <MenuRow
              key={step}
              role="menuitemradio"
              aria-checked={zoom === step}
              active={zoom === step}
              onClick={() => choose({ zoom: step, pan: CENTRED })}
            >
              {step} %<Hint>{STEP_HINTS[step]}</Hint>
            </MenuRow>
          ))}
        </DropdownPanel>
      )}
    </div>
  )
}

/**
 * The value null means off and is compared strictly with the current mode to find the checked row.
 */
const COMPARE_MODES = [
  { value: null, label: 'Aus', icon: 'block' },
  { value: 'split', label: 'Geteilt', icon: 'vertical_split' },
  { value: 'sideBySide', label: 'Nebeneinander', icon: 'view_column' },
  { value: 'overlay', label: 'Überlagert', icon: 'layers' },
]

/**
 * Choosing a mode does not call close as the zoom menu does, so the split slider, which is there
 * only in split mode, can be used straight away.
 */
export function CompareMenu() {
  const dispatch = useDispatch()
  // A missing mode becomes null here; left undefined, it would match no row and "Aus" would stay
  // unchecked.
  const mode = useEditorSelector((state) => state.comparisonMode ?? null)
  // The state holds a fraction and the slider works in whole percent: 0.5 shows as 50, and 37 is
  // sent as 0.37. Rounding is needed because a product such as 0.29 * 100 comes out just below 29.
  // The slider's limits keep what it sends between 0.05 and 0.95.
  const split = useEditorSelector((state) => state.comparisonSplit ?? 0.5)
  const hasReference = useEditorSelector((state) => Boolean(state.comparisonReferenceFrame))
  const { open, toggle, rootRef } = useMenu()

  // The capture gives null when the preview has no size or can't be read back. Nothing is
  // dispatched then, and a reference set earlier stays.
  const setReference = () => {
    const frame = capturePreviewFrame()
    if (!frame) return
    dispatch({ type: 'SET_COMPARISON_REFERENCE', payload: { frame } })
    // With comparison off the new reference would not be seen, so split is switched on; a mode
    // already chosen is kept.
    if (!mode) dispatch({ type: 'SET_COMPARISON_MODE', payload: 'split' })
  }

  return (
    <div ref={rootRef} className="relative">
      <IconButton
        icon="compare"
        size="xs"
        active={Boolean(mode)}
        title="Vergleichsansicht"
        aria-label="Vergleichsansicht"
        aria-expanded={open}
        onClick={toggle}
      />
      {open && (
        <DropdownPanel width={224} className={MENU_CLASS} label="Vergleichsansicht">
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
            <div className="px-2 py-1">
              <Slider
                label="Teilung"
                min={5}
                max={95}
                step={1}
                value={Math.round(split * 100)}
                valueSlot={<span className="text-muted text-xs">{Math.round(split * 100)} %</span>}
                onChange={(value: number) => dispatch({ type: 'SET_COMPARISON_SPLIT', payload: value / 100 })}
              />
            </div>
          )}
          <MenuDivider />
          <MenuRow icon="photo_camera" role="menuitem" onClick={setReference}>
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
        </DropdownPanel>
      )}
    </div>
  )
}

export function ScopesToggle() {
  const { updateLayout } = useEditor()
  // This comes from the view's current layout, not from the project state. The title says what the
  // next click does, while aria-pressed tells how things are now.
  const visible = useEditorView((view) => Boolean(view.currentLayout.scopesVisible))
  const title = visible ? 'Scopes ausblenden' : 'Scopes einblenden (Waveform, Parade, Vektorskop, Histogramm)'
  return (
    <IconButton
      icon="monitoring"
      size="xs"
      active={visible}
      title={title}
      aria-label={title}
      aria-pressed={visible}
      onClick={() => updateLayout({ scopesVisible: !visible })}
    />
  )
}
