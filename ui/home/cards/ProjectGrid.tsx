/*
 * Lays the projects out as a grid or a list, or shows a message when there are none. It keeps no
 * state and passes the same handlers to each card.
 */
import type { HomeProjectEntry } from '@/ui/projects'
import { Icon } from '@/ui/shell/kit'
import type { ProjectHandlers } from './actions'
import { ProjectCard } from './ProjectCard'

export type ViewMode = 'grid' | 'list'

interface ProjectGridProps {
  projects: readonly HomeProjectEntry[]
  selectedProjectIds: readonly string[]
  viewMode: ViewMode
  handlers: ProjectHandlers
  /**
   * Used only for an empty list; a caller that leaves the two texts out gets the general ones
   * below.
   */
  emptyTitle?: string
  emptyText?: string
}

/**
 * Each chosen card learns the size of the whole selection and the others get 0. With three chosen,
 * those three receive 3, while cards outside the selection keep their props as the selection
 * grows.
 */
export function ProjectGrid({
  projects,
  selectedProjectIds,
  viewMode,
  handlers,
  emptyTitle = 'Keine Projekte',
  emptyText = 'Erstelle ein neues Projekt, um loszulegen.',
}: ProjectGridProps) {
  if (projects.length === 0)
    return (
      <div className="flex flex-col items-center gap-1 py-24 text-center">
        <Icon name="video_library" size={40} className="mb-3 text-muted/60" />
        <p className="text-sm font-medium">{emptyTitle}</p>
        <p className="text-[13px] text-muted">{emptyText}</p>
      </div>
    )
  return (
    <div
      className={
        viewMode === 'grid'
          ? 'grid grid-cols-[repeat(auto-fill,minmax(264px,1fr))] gap-x-5 gap-y-5'
          : 'flex flex-col gap-0.5'
      }
    >
      {projects.map((entry) => (
        <ProjectCard
          key={entry.id}
          entry={entry}
          chosenCount={selectedProjectIds.includes(entry.id) ? selectedProjectIds.length : 0}
          viewMode={viewMode}
          handlers={handlers}
        />
      ))}
    </div>
  )
}
