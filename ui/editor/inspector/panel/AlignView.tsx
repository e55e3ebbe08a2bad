import type { ActionPayload } from '@/common/editing'
import { FixedSection } from '@/ui/editor/kit'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { IconButton, PanelHeader } from '@/ui/shell/kit'

type AlignType = ActionPayload<'ALIGN_CLIPS'>['alignType']

const ALIGN: { type: AlignType; title: string; icon: string }[] = [
  { type: 'left', title: 'Align Left', icon: 'align_horizontal_left' },
  { type: 'centerH', title: 'Align Center Horizontal', icon: 'align_horizontal_center' },
  { type: 'right', title: 'Align Right', icon: 'align_horizontal_right' },
  { type: 'top', title: 'Align Top', icon: 'align_vertical_top' },
  { type: 'centerV', title: 'Align Center Vertical', icon: 'align_vertical_center' },
  { type: 'bottom', title: 'Align Bottom', icon: 'align_vertical_bottom' },
]

const DISTRIBUTE: typeof ALIGN = [
  { type: 'distributeH', title: 'Distribute Horizontally', icon: 'horizontal_distribute' },
  { type: 'distributeV', title: 'Distribute Vertically', icon: 'vertical_distribute' },
]

/** For several selected clips at once. */
export function AlignView() {
  const { dispatch, getState } = useEditor()
  const count = useEditorSelector((state) => state.selectedClipIds.length)
  const align = (alignType: AlignType) => {
    const { selectedClipIds: clipIds, canvasWidth, canvasHeight } = getState()
    dispatch({
      type: 'ALIGN_CLIPS',
      payload: { clipIds, alignType, canvasWidth: canvasWidth || 1920, canvasHeight: canvasHeight || 1080 },
    })
  }
  const row = (buttons: typeof ALIGN) => (
    <div className="flex gap-1">
      {buttons.map(({ type, title, icon }) => (
        <IconButton key={type} icon={icon} title={title} onClick={() => align(type)} />
      ))}
    </div>
  )
  return (
    <div>
      <PanelHeader title="Align & Distribute" subtitle={`${count} Clips`} icon="align_horizontal_left" />
      <div className="px-3">
        <FixedSection title="Ausrichten">{row(ALIGN)}</FixedSection>
        {count >= 3 && <FixedSection title="Verteilen">{row(DISTRIBUTE)}</FixedSection>}
      </div>
    </div>
  )
}
