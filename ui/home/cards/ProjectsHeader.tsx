/*
 * The line above the projects, with title, count, selection and the switch between list and grid.
 * It also defines the view modes, which the switch and the stored choice of the page share.
 */
import type { ReactNode } from 'react'
import { Icon, IconButton, SegmentedControl } from '@/ui/shell/kit'
import type { ViewMode } from './ProjectGrid'

/**
 * The icon is the whole label, so it is exposed to screen readers with a name of its own.
 */
const viewMode = (value: ViewMode, icon: string, name: string, title: string) => ({
  value,
  label: <Icon name={icon} role="img" aria-hidden={false} aria-label={name} />,
  title,
})

/**
 * The order here is the order in the switch.
 */
export const VIEW_MODES = [
  viewMode('list', 'view_list', 'Listen-Ansicht', 'Liste'),
  viewMode('grid', 'grid_view', 'Grid-Ansicht', 'Raster'),
]

interface ProjectsHeaderProps {
  title: string
  projectCount: number
  viewMode: ViewMode
  onViewModeChange: (mode: ViewMode) => void
  /**
   * At 0 the badge is gone, and the button for deleting the selection with it.
   */
  selectedCount: number
  onDeleteSelected: () => void
  actions: ReactNode
}

export const ProjectsHeader = ({
  title,
  projectCount,
  viewMode,
  onViewModeChange,
  selectedCount,
  onDeleteSelected,
  actions,
}: ProjectsHeaderProps) => (
  <div className="flex h-9 items-center gap-2">
    <h2 className="text-sm font-semibold">{title}</h2>
    <span className="text-[13px] text-muted tabular-nums">{projectCount}</span>
    {selectedCount > 0 && (
      <span className="ml-2 flex h-7 items-center gap-1 rounded-full bg-accent/15 pr-0.5 pl-3 text-xs font-medium text-accent">
        {selectedCount} ausgewählt
        <IconButton
          icon="delete"
          iconSize={16}
          className="size-6! text-accent!"
          title="Auswahl löschen"
          aria-label={`${selectedCount} ausgewählte Projekte löschen`}
          onClick={onDeleteSelected}
        />
      </span>
    )}
    <div className="ml-auto flex items-center gap-2">
      {actions}
      <SegmentedControl
        ariaLabel="Ansicht"
        value={viewMode}
        options={VIEW_MODES}
        onChange={onViewModeChange}
      />
    </div>
  </div>
)
