/*
 * Draws the bar above the graphic editor, with navigation, history, project name and save state on
 * the left and composition settings, progress and export on the right. It subscribes to the
 * project name itself, while the composition comes in through `graphic` and leaving and exporting
 * are left to the callbacks.
 */
import { featuresWith } from '@/ui/editor/features'
import { DashboardButton, HistoryButtons, SaveState } from '@/ui/editor/frame'
import { useEditorSelector, useEditorView } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { Button, Icon } from '@/ui/shell/kit'
import type { GraphicEditor } from '../editing'
import { CompositionSizeControls } from './CompositionSizeControls'

const Divider = () => <span className="mx-1 h-5 w-px shrink-0 bg-line" />

interface HeaderProps {
  graphic: GraphicEditor
  onBackToDashboard: () => void
  onExport: () => void
}

export function Header({ graphic, onBackToDashboard, onExport }: HeaderProps) {
  const withKey = useWithKey()
  // Both names are read through selectors and joined with `||`, so an empty manifest name gives
  // way to the one in the state, and an empty one there to "Grafik".
  const manifestName = useEditorView((view) => view.projectManifest?.name)
  const stateName = useEditorSelector((state) => state.projectName)
  return (
    <header className="flex h-11 shrink-0 items-center gap-1 border-line border-b bg-surface-1 px-2">
      <DashboardButton onClick={onBackToDashboard} />
      <Divider />
      <HistoryButtons />
      <Divider />
      <span className="flex min-w-0 flex-1 items-center gap-2 px-1 font-medium text-[13px]">
        <Icon name="category" size={16} className="text-muted" />
        <span className="truncate">{manifestName || stateName || 'Grafik'}</span>
        <SaveState />
      </span>
      <CompositionSizeControls graphic={graphic} />
      {featuresWith('Progress').map(({ id, Progress }) => (
        <Progress key={id} />
      ))}
      <Button title={withKey('Exportieren', 'file.export')} className="ml-1.5" onClick={onExport}>
        <Icon name="ios_share" size={16} />
        Exportieren
      </Button>
    </header>
  )
}
