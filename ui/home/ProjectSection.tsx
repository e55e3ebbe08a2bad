/*
 * Lays out the home page for videos or graphics: the prompt box, notices about the project disk,
 * folders and the list of projects. It holds no data of its own besides the stored view mode;
 * projects, folders, selection and handlers come in as props, and each change goes back out
 * through them. Folder actions wait for their answer and only then move the open folder or reload
 * the projects.
 */
import type { ListedProjectFolder } from '@/common/project'
import {
  type HomeProjectEntry,
  importAllDuzProjects,
  type useProjectFolders,
  type useProjects,
} from '@/ui/projects'
import { Button, useStoredChoice } from '@/ui/shell/kit'
import { ProjectGrid, type ProjectHandlers, ProjectsHeader, VIEW_MODES } from './cards'
import { DiskAway, DiskBack } from './DiskAway'
import { FolderBar, FolderList } from './folders'
import { MultiSelectTip } from './MultiSelectTip'
import { PromptBox } from './PromptBox'

interface ProjectSectionProps {
  kind: 'video' | 'graphic'
  onPrompt: (prompt: string) => Promise<boolean>
  projects: ReturnType<typeof useProjects>
  entries: readonly HomeProjectEntry[]
  /** Finished films of the editing backend that have no folder here. */
  importable: number
  /**
   * Chooses only the text of an empty list: nothing is filtered here, so entries must arrive
   * already searched.
   */
  isSearching: boolean
  selection: readonly string[]
  handlers: ProjectHandlers
  onDeleteSelected: () => void
  onOpenSelected: () => void
  folders: ReturnType<typeof useProjectFolders>
  /**
   * Null stands for the top level, where the folder list is shown in place of one folder's bar.
   */
  openFolder: ListedProjectFolder | null
  onOpenFolder: (folder: Pick<ListedProjectFolder, 'path'> | null) => void
  onOpenDetails: (folder: ListedProjectFolder) => void
  showError: (message: string) => void
}

const GRAPHIC_BOX = {
  title: 'Welche Grafik brauchst du?',
  placeholder:
    'Beschreibe deine Grafik — z. B. ein cyanfarbener Kreis, der von links hereinfliegt und pulsiert',
  label: 'Grafik beschreiben',
  submitTitle: 'Grafik erstellen (Enter)',
}
const VIDEO_BOX = { title: 'Was drehen wir heute?' }

const IN_FOLDER = {
  emptyTitle: 'Noch keine Projekte in diesem Ordner',
  emptyText: 'Ein leeres Projekt anlegen oder ein Projekt hierher verschieben.',
}
const NO_GRAPHICS = {
  emptyTitle: 'Keine Grafiken',
  emptyText: 'Erstelle eine neue Grafik, um loszulegen.',
}
/**
 * Keeps one title for all searches without a hit, while the text says where the search looked.
 */
const notFound = (emptyText: string) => ({ emptyTitle: 'Keine Treffer', emptyText })

/**
 * While the disk is in trouble, an empty list is hidden together with its header, so that no text
 * claims there are no projects. Entries that are still known stay visible below the notice. The
 * empty text is picked in order: a search first, then graphics, then an open folder, and last the
 * defaults of the grid. The tip on choosing several projects needs at least two entries.
 */
export function ProjectSection(props: ProjectSectionProps) {
  const { kind, entries, selection, handlers, folders, openFolder, onOpenFolder } = props
  const { trouble, formerRoot, reload: onProjectsChanged } = props.projects
  // The reversed copy puts the grid first for the stored choice and leaves the shared array alone,
  // from which the header draws its switch with the list first.
  const [{ value: viewMode }, setViewMode] = useStoredChoice('zq_projects_view', VIEW_MODES.toReversed())
  // Folders exist for videos only, and disk trouble hides both the folder list and the bar of an
  // open folder.
  const hasFolders = kind === 'video' && folders.available && !trouble
  return (
    <div className="mx-auto flex max-w-400 flex-col gap-5 p-6">
      <PromptBox {...(kind === 'graphic' ? GRAPHIC_BOX : VIDEO_BOX)} onSubmit={props.onPrompt} />
      {trouble && <DiskAway reason={trouble} onChanged={onProjectsChanged} />}
      {formerRoot && <DiskBack folder={formerRoot} onChanged={onProjectsChanged} />}
      {hasFolders && openFolder && <OpenFolder {...props} folder={openFolder} />}
      {hasFolders && !openFolder && (
        <FolderList
          folders={folders.folders}
          error={folders.error}
          onOpen={onOpenFolder}
          onCreate={folders.create}
          onRestored={() => {
            // Folders and projects are held apart, so a restored folder needs both to be read
            // again. Neither waits for the other.
            void folders.reload()
            void onProjectsChanged()
          }}
        />
      )}
      <div hidden={Boolean(trouble) && entries.length === 0} className="flex flex-col gap-3">
        <ProjectsHeader
          title={kind === 'graphic' ? 'Grafiken' : 'Projekte'}
          projectCount={entries.length}
          viewMode={viewMode}
          onViewModeChange={setViewMode}
          selectedCount={selection.length}
          onDeleteSelected={props.onDeleteSelected}
          actions={
            <>
              {kind === 'video' && props.importable > 0 && (
                <Button
                  variant="secondary"
                  title="Alle noch nicht lokalen KI-Projekte herunterladen"
                  onClick={() => void importAllDuzProjects()}
                >
                  {`Alle KI-Projekte importieren (${props.importable})`}
                </Button>
              )}
              {entries.length > 0 && (
                <Button variant="ghost" title="Bestehendes Projekt bearbeiten" onClick={props.onOpenSelected}>
                  Bearbeiten
                </Button>
              )}
            </>
          }
        />
        <ProjectGrid
          projects={entries}
          selectedProjectIds={selection}
          viewMode={viewMode}
          handlers={handlers}
          {...(props.isSearching
            ? hasFolders && openFolder
              ? notFound('In diesem Ordner heißt kein Projekt so.')
              : hasFolders && folders.folders.length > 0
                ? notFound(
                    'Hier heißt kein Projekt so. Projekte in Ordnern findest du, wenn du den Ordner öffnest.',
                  )
                : notFound('Kein Projekt heißt so.')
            : kind === 'graphic'
              ? NO_GRAPHICS
              : openFolder
                ? IN_FOLDER
                : {})}
        />
      </div>
      {entries.length > 1 && <MultiSelectTip />}
    </div>
  )
}

/**
 * The bar above the projects of an open folder; it turns the bar's events into calls on the folder
 * store and decides what is open afterwards.
 */
const OpenFolder = ({
  folder,
  folders,
  onOpenFolder,
  onOpenDetails,
  projects,
  showError,
}: ProjectSectionProps & { folder: ListedProjectFolder }) => (
  <FolderBar
    folder={folder}
    error={folders.error}
    onBack={() => onOpenFolder(null)}
    onOpenDetails={() => onOpenDetails(folder)}
    onRename={async (name) => {
      // The folder is addressed by its path, so the open one is replaced by the folder in the
      // answer; later calls would otherwise go on using the old path. The answer goes back to the
      // bar whether the renaming worked or not.
      const answer = await folders.rename(folder.path, name)
      if (answer.success && 'folder' in answer) {
        onOpenFolder(answer.folder)
        void projects.reload()
      }
      return answer
    }}
    onDelete={async () => {
      // The folder is left only after a successful removal. After a failure it stays open, and the
      // bar gets the error from the folder state.
      const answer = await folders.remove(folder.path)
      if (answer.success) onOpenFolder(null)
      else if ('notEmpty' in answer && answer.notEmpty) {
        // A folder that still has content gets a message with advice instead, so the plain error
        // is forgotten first and does not stand in the bar as well.
        folders.forgetError()
        showError(`${answer.error} Verschiebe oder lösche das zuerst.`)
      }
    }}
  />
)
