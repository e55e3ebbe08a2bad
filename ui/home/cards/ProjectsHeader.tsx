import type { ReactNode } from 'react'
import { cx, Icon, IconButton } from '@/ui/shell/kit'
import type { ViewMode } from './ProjectGrid'

const VIEW_MODES: { id: ViewMode; icon: string; label: string; title: string }[] = [
  { id: 'list', icon: 'view_list', label: 'Listen-Ansicht', title: 'Liste' },
  { id: 'grid', icon: 'grid_view', label: 'Grid-Ansicht', title: 'Raster' },
]

interface ProjectsHeaderProps {
  title?: string
  projectCount?: number
  viewMode: ViewMode
  onViewModeChange: (mode: ViewMode) => void
  selectedCount: number
  onDeleteSelected: () => void
  actions?: ReactNode
}

export function ProjectsHeader({
  title = 'Projekte',
  projectCount = 0,
  viewMode,
  onViewModeChange,
  selectedCount,
  onDeleteSelected,
  actions,
}: ProjectsHeaderProps) {
  const active = VIEW_MODES.findIndex(({ id }) => id === viewMode)
  return (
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
        <div className="relative flex rounded-lg bg-text/6 p-0.5">
          <span
            className="absolute top-0.5 left-0.5 size-7 rounded-md bg-text/12 transition-transform duration-150"
            style={{ transform: `translateX(${active * 28}px)` }}
          />
          {VIEW_MODES.map(({ id, icon, label, title: tooltip }) => (
            <button
              key={id}
              type="button"
              aria-label={label}
              title={tooltip}
              aria-pressed={id === viewMode}
              onClick={() => onViewModeChange(id)}
              className={cx(
                'relative grid size-7 place-items-center rounded-md',
                id === viewMode ? 'text-text' : 'text-muted hover:text-text',
              )}
            >
              <Icon name={icon} />
            </button>
          ))}
        </div>
      </div>
    </div>
  )
}
