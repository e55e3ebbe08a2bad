import { lazy, Suspense, useCallback, useEffect, useState } from 'react'
import { MenuBar, useMenuProjects } from '@/ui/menu'
import { LoadingScreen } from '@/ui/shell/frame'
import { mayLeave } from '@/ui/shell/leaving'
import { globalToast } from '@/ui/shell/toast'
import { backToHome, firstPage, openEditor, type PageState, requestOpen } from './pageSwitch'
import { releaseProjectMedia } from './releaseMedia'

const Dashboard = lazy(async () => {
  const [{ Dashboard: Home }, { keepChatsWithProjects }] = await Promise.all([
    import('@/ui/home'),
    import('@/ui/ai/chat/projects'),
  ])
  keepChatsWithProjects()
  return { default: Home }
})
const NewProjectModal = lazy(async () => ({ default: (await import('@/ui/home')).NewProjectModal }))
const RunToasts = lazy(async () => ({ default: (await import('./RunToasts')).RunToasts }))
const EditorLayout = lazy(async () => {
  const [{ EditorLayout: Layout }, { limitPictures }] = await Promise.all([
    import('@/ui/editor/frame'),
    import('@/ui/render/expressions'),
    import('./features'),
  ])
  limitPictures()
  return { default: Layout }
})

let followsReleases = false

/** The host is about to delete a project folder. It can't be told to stop asking, so it is told once. */
function followMediaReleases() {
  if (followsReleases) return
  followsReleases = true
  globalThis.desktopApi?.projectAPI?.onReleaseMedia(releaseProjectMedia)
}

let announcesUpdates = false

/** New versions install themselves; nobody is asked, but everybody may know. */
function announceUpdates() {
  if (announcesUpdates) return
  announcesUpdates = true
  globalThis.desktopApi?.update?.onReady(({ version }) =>
    globalToast.info(`Version ${version} ist geladen und wird beim Beenden installiert.`),
  )
}

/**
 * A page that was loaded anew shows no project; the one that its forerunner had open is free for others. Answers the one
 * that a crash took from the user.
 */
async function closeFormerProject(): Promise<string | null> {
  const api = globalThis.desktopApi?.projectAPI
  await api?.close().catch(() => {})
  return (await api?.takeInterrupted().catch(() => null)) ?? null
}

/** What a signed-in user sees: the home page, or the editor with one project. */
export function App() {
  const [page, setPage] = useState(firstPage)
  useEffect(followMediaReleases, [])
  useEffect(announceUpdates, [])
  // The menu and the list of keys name the editor's commands; the first screen is there without them.
  useEffect(() => void import('./features'), [])
  useEffect(() => {
    const notices = import('@/ui/ai/backends').then(({ startBackendNotices }) => startBackendNotices())
    return () => void notices.then((stop) => stop())
  }, [])
  useEffect(() => {
    const { view, pendingOpen } = page
    if (pendingOpen && view === 'dashboard') setPage((current) => openEditor(current, pendingOpen))
  }, [page])
  const leaveTo = useCallback(async (change: (current: PageState) => PageState) => {
    if (await mayLeave()) setPage(change)
  }, [])
  const onOpenProject = useCallback(
    (path: string) => void leaveTo((current) => requestOpen(current, path)),
    [leaveTo],
  )
  const onBack = useCallback(
    (item?: unknown) => void leaveTo((current) => backToHome(current, item)),
    [leaveTo],
  )

  useEffect(() => {
    void closeFormerProject().then((path) => path && onOpenProject(path))
  }, [onOpenProject])

  const [creating, setCreating] = useState(false)
  const create = useCallback(() => setCreating(true), [])
  useMenuProjects(onOpenProject, create)

  const { view, projectPath, initialSidebarItem } = page
  return (
    <div className="flex h-full flex-col">
      <MenuBar />
      <div className="min-h-0 flex-1">
        <Suspense fallback={<LoadingScreen />}>
          <div hidden={view !== 'dashboard'} className="h-full">
            <Dashboard
              initialSidebarItem={initialSidebarItem}
              visible={view === 'dashboard'}
              onOpenProject={onOpenProject}
            />
          </div>
          {view === 'editor' && projectPath && (
            <EditorLayout key={projectPath} projectPath={projectPath} onBackToDashboard={onBack} />
          )}
        </Suspense>
        {creating && (
          <Suspense>
            <NewProjectModal
              onClose={() => setCreating(false)}
              onCreate={({ projectPath }) => onOpenProject(projectPath)}
            />
          </Suspense>
        )}
        <Suspense>
          <RunToasts page={page} onOpenProject={onOpenProject} onBack={onBack} />
        </Suspense>
      </div>
    </div>
  )
}
