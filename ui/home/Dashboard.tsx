/*
 * Shows the home screen: the sidebar, the chosen section with its projects and folders, and the
 * dialogs and toasts over them. Projects, folders and placeholders for AI renders come from hooks,
 * are filtered into entries, and the selection is narrowed to match these. Work such as fetching
 * from the cloud may end after the user has gone elsewhere, so opening a project afterwards first
 * asks a ref whether the screen is still visible. Cards, keys and screens delete through one
 * function, which asks first when the trash can't take everything.
 */
import { Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { doEach } from '@/common/async'
import { counted } from '@/common/basics'
import type { ListedProjectFolder } from '@/common/project'
import { orThrow } from '@/common/results'
import {
  duzIdOf,
  importDuzProject,
  isPlaceholderId,
  refreshBackendProjects,
  useAiProjectImport,
  useProjectFolders,
  useProjects,
} from '@/ui/projects'
import { cloudProject } from '@/ui/shell/account'
import { Spinner, useStoredChoice } from '@/ui/shell/kit'
import { tellWork } from '@/ui/shell/toast'
import type { ProjectHandlers } from './cards'
import { cloudConnected, fetchCloudProject } from './cloud'
import { deleteWithUndo } from './deleteWithUndo'
import { ProjectDetailsDialog } from './details/ProjectDetailsDialog'
import { beyondTrash, ForGoodQuestion } from './dialogs/ForGoodQuestion'
import { type NewProject, NewProjectModal } from './dialogs/NewProjectModal'
import { ExportStatus } from './ExportStatus'
import { MoveToFolderDialog } from './folders'
import { useHomeKeys } from './keyboard'
import { ProjectSection } from './ProjectSection'
import { preloadEditor } from './preloadEditor'
import { RenderStatusPill } from './RenderStatusPill'
import { HomeSidebar } from './Sidebar'
import { HOME_SECTIONS, sectionById } from './sections'
import { TopBar } from './TopBar'
import { ToastStack, useHomeToasts } from './toasts'
import { shownEntries, shownSelection } from './view'

const MINI = 'zq_sidebar_mini'

interface DashboardProps {
  initialSidebarItem: string
  /**
   * May turn false while work begun here is still going on; that work then finishes without
   * opening anything.
   */
  visible: boolean
  onOpenProject: (path: string) => void
}

/** The screen between two projects: everything the user has, and the ways to more. */
export function Dashboard({ initialSidebarItem, visible, onOpenProject: leave }: DashboardProps) {
  const projects = useProjects()
  const folders = useProjectFolders()
  const placeholders = useAiProjectImport()
  const isVisible = useRef(visible)
  // Written at each render, so that a function that has been waiting since an earlier one sees the
  // present value and not that of its closure.
  isVisible.current = visible
  const toasts = useHomeToasts(isVisible)
  /** Whoever works on something else by now stays there. */
  const onOpenProject = useCallback((path: string) => void (isVisible.current && leave(path)), [leave])
  const [sectionId, setSectionId] = useState(initialSidebarItem)
  const [{ value: isMini }, setMini] = useStoredChoice(MINI, [{ value: '0' }, { value: '1' }])
  // The choice is kept as text, and '0' would count as true, hence the comparison.
  const mini = isMini === '1'
  const [search, setSearch] = useState('')
  // May still hold ids that are no longer listed. Use selection below, which is fitted to the
  // entries.
  const [chosen, setSelection] = useState<readonly string[]>([])
  // A path and not the folder itself: after a reload the fresh folder is found by it, and one that
  // has vanished simply counts as closed.
  const [openFolderPath, setOpenFolderPath] = useState<string | null>(null)
  // The ids that the move dialog is about; it is closed while none of them can be moved.
  const [moving, setMoving] = useState<readonly string[]>([])
  const [detailsFolder, setDetailsFolder] = useState<ListedProjectFolder | null>(null)
  const [creating, setCreating] = useState(false)
  /** The trash can't take all of them. */
  const [doomed, setDoomed] = useState<readonly string[] | null>(null)
  // useState looks at its start value just once, so later changes of the prop have to be carried
  // over.
  useEffect(() => setSectionId(initialSidebarItem), [initialSidebarItem])
  useEffect(preloadEditor, [])

  const section = sectionById(sectionId)
  const openFolder = folders.folders.find(({ path }) => path === openFolderPath) ?? null
  // Depends on the folder's id and not on the folder, so that reloaded folders, which may be new
  // objects, don't cause another filtering by themselves.
  const entries = useMemo(
    () =>
      section.lists
        ? shownEntries([...placeholders, ...projects.projects], {
            kind: section.lists,
            folderId: openFolder?.id,
            search,
          })
        : [],
    [placeholders, projects.projects, section.lists, openFolder?.id, search],
  )
  const selection = shownSelection(chosen, entries)
  // Lets the handlers read the current selection without depending on it. Otherwise each click on
  // a card would make new handlers for all cards.
  const latestSelection = useRef(selection)
  latestSelection.current = selection

  // Effects and callbacks below depend on these functions one by one; depending on the whole
  // object could run them far more often.
  const { getById, rename, duplicate, setThumbnail, delete: remove, reload, refresh } = projects
  const { show, showUndo, dismiss } = toasts
  // Back from the editor, the open project looks different.
  useEffect(() => {
    if (visible) void refresh()
  }, [visible, refresh])
  useEffect(() => {
    // The first list may be read before the connection stands, so it is read again afterwards.
    if (cloudProject) void cloudConnected.then(() => reload())
  }, [reload])
  const { reload: reloadFolders, forgetError } = folders
  // The disk is back, or another one is used.
  useEffect(() => {
    if (projects.trouble) return
    // The old error goes before the folders are read again, so that an error of the new attempt
    // isn't wiped out.
    forgetError()
    void reloadFolders()
  }, [projects.trouble, forgetError, reloadFolders])
  const open = useCallback(
    async (id: string) => {
      // A placeholder has no project behind it until it is imported. While it is processing or has
      // failed, the user is told so; without a status nothing happens.
      if (isPlaceholderId(id)) {
        const status = placeholders.find((entry) => entry.id === id)?.ai?.status
        if (!status) return
        if (status === 'processing') return void show('Render läuft noch…', 'info', 3000)
        if (status === 'failed') return void show('Dieser KI-Render ist fehlgeschlagen', 'error', 4000)
        const made = await importDuzProject(duzIdOf(id))
        // The list is read again even if the import brought nothing. The project is opened after
        // that, and only if the user is still here.
        await reload()
        if (made) onOpenProject(made.projectPath)
        return
      }
      const entry = getById(id)
      if (!entry) {
        show('Projekt nicht gefunden', 'error', 3000)
        return
      }
      // A project without a path is opened by its id.
      if (!entry.cloudOnly) return onOpenProject(entry.path ?? entry.id)
      // A project that lies only in the cloud has to be brought here first. Without a path in the
      // answer there is nothing to open.
      const path = await fetchCloudProject(entry, { show, dismiss })
      if (!path) return
      // The user may have left during the download. onOpenProject then does nothing, so this
      // message is the sign that the project has arrived.
      if (!isVisible.current) show(`„${entry.name}“ liegt jetzt auf diesem Computer.`, 'success')
      onOpenProject(path)
      void reload()
    },
    [placeholders, getById, onOpenProject, show, dismiss, reload],
  )
  const deleteForSure = useCallback(
    (ids: readonly string[]) => {
      // Closes the question, if the call came from there.
      setDoomed(null)
      deleteWithUndo(ids, { delete: remove, reload }, { show, showUndo, dismiss })
      setSelection([])
    },
    [remove, reload, show, showUndo, dismiss],
  )
  /** False while the user is asked first. */
  const deleteIds = useCallback(
    (ids: readonly string[]) => {
      // One project beyond the trash is enough to hold back the whole call. If c of a, b and c is
      // such a one, none of the three is deleted before the user confirms, and then all go
      // together.
      const isAsked = beyondTrash([...placeholders, ...projects.projects], ids).length > 0
      if (isAsked) setDoomed(ids)
      else deleteForSure(ids)
      return !isAsked
    },
    [placeholders, projects.projects, deleteForSure],
  )
  // Without this, the cards get no handler for moving at all.
  const canMove = section.lists !== 'graphic' && folders.available
  const handlers: ProjectHandlers = useMemo(() => {
    // An action on a chosen card is meant for the whole selection, on another card for that one
    // alone: with a and b chosen, a gives a and b, while c gives just c.
    const chosenWith = (id: string) => (latestSelection.current.includes(id) ? latestSelection.current : [id])
    return {
      onOpen: open,
      onDelete: (id) => deleteIds(chosenWith(id)),
      onSelect: (id, toggle) =>
        setSelection((ids) =>
          toggle ? (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]) : [id],
        ),
      async onRename(id, name) {
        const answer = await rename(id, name)
        if (answer.success) show('Projekt umbenannt', 'success', 2000)
        else show(`Umbenennen fehlgeschlagen: ${answer.error}`, 'error')
      },
      async onDuplicate(id) {
        // Its media are copied too.
        const chosen = chosenWith(id).flatMap((one) => getById(one) ?? [])
        // What lies only in the cloud has no files here that could be copied.
        const here = chosen.filter(({ cloudOnly }) => !cloudOnly)
        // One controller serves the whole batch: its signal reaches the copy that is running, and
        // doEach gets the controller as well.
        const stop = new AbortController()
        const text = `${counted(here.length, 'Projekt wird', 'Projekte werden')} dupliziert…`
        // Seen from the editor, too.
        const { onProgress, close } = tellWork(text, () => stop.abort())
        const copy = ({ id }: { id: string }, at: number) =>
          duplicate(id, {
            // Each project has an equal share of the progress. With 4 of them, the third (at is 2)
            // at 50 percent gives (200 + 50) / 4 = 62.5.
            onProgress: (percent) => onProgress((100 * at + percent) / here.length),
            signal: stop.signal,
          })
        const { done, left } = await doEach(here, copy, stop)
        close()
        // Copies that were finished before it ended stay.
        if (done > 0) show(done === 1 ? 'Projekt dupliziert' : `${done} Projekte dupliziert`, 'success', 3000)
        // Can follow the message of success, when some copies were made and a later one failed.
        if (left) show(`Duplizieren fehlgeschlagen: ${left}`, 'error')
      },
      onSetThumbnail: (id, picture) => void setThumbnail(id, picture),
      ...(canMove && { onMoveToFolder: (id) => setMoving(chosenWith(id)) }),
    }
  }, [open, deleteIds, rename, duplicate, setThumbnail, show, canMove, getById])

  useHomeKeys(visible, {
    clear: () => setSelection([]),
    create: () => setCreating(true),
    selection,
    open,
    remove: deleteIds,
    selectAll: section.lists ? () => setSelection(entries.map(({ id }) => id)) : null,
  })

  // Nothing can be moved that has no path or lies only in the cloud. If no project remains, the
  // dialog stays closed.
  const moved = projects.projects.filter(
    ({ id, path, cloudOnly }) => moving.includes(id) && path && !cloudOnly,
  )
  const addProject = async (project: NewProject) => {
    show(`Projekt "${project.name}" erstellt`, 'success', 3000)
    // Opens before the list is read again, so the user doesn't wait for that.
    onOpenProject(project.projectPath)
    // The host knows more of it, such as its folder.
    await reload()
    if (openFolder) await folders.reload()
  }
  const onPrompt = async (prompt: string) => {
    // Loaded when a prompt is sent, so the home screen doesn't need the chat to start.
    const chat = await import('@/ui/ai/chat/home')
    // A prompt for a graphic starts a run at once and answers whether that worked; any other goes
    // on in the chat section.
    if (section.lists === 'graphic') {
      const notifyError = (message: string) => show(message, 'error', 5000)
      const place = { projects: projects.projects, openProject: onOpenProject, notifyError }
      return (await chat.startRunForPrompt({ prompt, projectType: 'graphic' }, place)).ok
    }
    // Set before the section changes, so the prompt is there when the chat appears.
    chat.chatPrompt.set(prompt)
    setSectionId('ki-chat')
    return true
  }
  const chooseSection = (id: string) => {
    // Choosing the section that is already open leads out of its folder. Coming from another
    // section, the open folder stays.
    if (id === section.id) setOpenFolderPath(null)
    setSectionId(id)
    setSelection([])
    // The new section is looked up by its id, because section still means the former one during
    // this call. Without a list there is nothing to read again.
    if (!sectionById(id).lists) return
    void reload()
    void folders.reload()
    void refreshBackendProjects()
  }
  /** They lie in no folder. */
  const showUnimported = () => {
    setSectionId('startseite')
    // An open folder or a search text could hide them.
    setOpenFolderPath(null)
    setSearch('')
  }

  return (
    <div className="flex h-full flex-col">
      <TopBar
        mini={mini}
        onToggleMini={() => setMini(mini ? '0' : '1')}
        search={search}
        onSearch={(text) => {
          setSearch(text)
          // Results need a list to appear in, so typing in a section without one leads to the
          // start page.
          if (!section.lists) setSectionId('startseite')
        }}
        createsGraphic={section.lists === 'graphic'}
        onCreate={() => setCreating(true)}
        status={
          <>
            <ExportStatus />
            <RenderStatusPill placeholders={placeholders} onOpen={showUnimported} />
          </>
        }
      />
      <div className="flex min-h-0 flex-1">
        <HomeSidebar activeItem={section.id} onActiveItemChange={chooseSection} mini={mini} />
        <main className="min-w-0 flex-1 overflow-y-auto rounded-tl-2xl border-t border-l border-line bg-surface-1">
          {HOME_SECTIONS.map(({ id, Screen, keepsMounted }) =>
            Screen && (keepsMounted || id === section.id) ? (
              <div key={id} hidden={id !== section.id} className="h-full">
                <Suspense fallback={<Spinner className="h-60" />}>
                  <Screen
                    active={id === section.id}
                    visible={visible}
                    // The assistant opens further projects from within the editor.
                    onOpenProject={leave}
                    onShow={() => setSectionId(id)}
                    onDeleteProjects={deleteIds}
                  />
                </Suspense>
              </div>
            ) : null,
          )}
          {section.lists && !projects.loaded && <Spinner className="h-60" />}
          {section.lists && projects.loaded && (
            <ProjectSection
              key={section.id}
              kind={section.lists}
              onPrompt={onPrompt}
              projects={projects}
              entries={entries}
              importable={placeholders.filter(({ ai }) => ai?.status === 'ready').length}
              isSearching={search !== ''}
              selection={selection}
              handlers={handlers}
              onDeleteSelected={() => deleteIds(selection)}
              onOpenSelected={() => {
                // With several projects chosen, the first one is opened.
                if (selection[0]) open(selection[0])
                else show('Wähle ein Projekt zum Bearbeiten', 'info', 3000)
              }}
              folders={folders}
              openFolder={openFolder}
              onOpenFolder={(folder) => {
                setOpenFolderPath(folder?.path ?? null)
                folders.forgetError()
                // The chosen cards belong to the view that is being left.
                setSelection([])
              }}
              onOpenDetails={setDetailsFolder}
              showError={(message) => show(message, 'error', 5000)}
            />
          )}
        </main>
      </div>
      {moved.length > 0 && (
        <MoveToFolderDialog
          projects={moved}
          folders={folders.folders}
          onClose={() => setMoving([])}
          onMove={async (folderPath) => {
            // moveProject reports failure in its answer; orThrow makes an exception of it, so that
            // doEach learns of it. The path is there, as moved holds no project without one.
            const move = async ({ path }: { path?: string | null }) =>
              orThrow(await folders.moveProject(path!, folderPath))
            const { left } = await doEach(moved, move)
            // The focus goes back to a card that is still there, and from it to the next one.
            const reloaded = reload()
            // Throwing tells the dialog that not everything was moved, but only once the list is
            // up to date. After full success nobody waits for the reload.
            if (left) throw await reloaded.then(() => new Error(left))
          }}
        />
      )}
      {detailsFolder && (
        <ProjectDetailsDialog
          folder={detailsFolder}
          onClose={() => {
            setDetailsFolder(null)
            // Shows in the list what may have been changed in the dialog.
            void folders.reload()
          }}
        />
      )}
      {doomed && (
        <ForGoodQuestion
          projects={beyondTrash([...placeholders, ...projects.projects], doomed)}
          onCancel={() => setDoomed(null)}
          onConfirm={() => deleteForSure(doomed)}
        />
      )}
      {creating && (
        <NewProjectModal
          projectType={section.lists ?? 'video'}
          folderPath={section.lists === 'video' ? openFolder?.path : null}
          onClose={() => setCreating(false)}
          onCreate={addProject}
        />
      )}
      <ToastStack toasts={toasts.toasts} dismiss={toasts.dismiss} />
    </div>
  )
}
