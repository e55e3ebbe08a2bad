import { mayFail } from '@/common/basics'
import { clipsInWords, createEditorHistory, editorInitialState, type OpenProject } from '@/common/editing'
import {
  loadProjectPayload,
  type MediaItem,
  type ProjectManifest,
  savedFields,
  type TimelineFile,
  timelineStateOf,
  VIEW_FIELDS,
} from '@/common/project'
import { createStore } from '@/common/store'
import { timeInside, timelineEnd } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject, loadProjectMedia, withProjectAlone } from '@/making/world/projects'
import { getSourcePlayer } from '@/ui/editor/commands'
import { featuresWith } from '@/ui/editor/features'
import { askConfirm } from '@/ui/editor/kit'
import {
  EDITOR_DIALOGS,
  type EditorContextValue,
  type EditorDialog,
  hasSameContent,
  isPointerDown,
  isPointerHeld,
  keepEffectLists,
  PlayheadClock,
  SOUND_ON_ITS_WAY,
  storedEffectLists,
  TimelineZoom,
} from '@/ui/editor/state'
import { keepOpened, PROJECT_RENAMED_EVENT } from '@/ui/projects'
import { decodedFrameCache } from '@/ui/render/frame-cache'
import { listen, playAlone } from '@/ui/shell/kit'
import { askBeforeLeaving } from '@/ui/shell/leaving'
import { globalToast } from '@/ui/shell/toast'
import { leaveField } from '../keys/focus'
import { LayoutStore } from '../layout/layoutStore'
import { startAutosave } from '../project/autosave'
import { ensureCover } from '../project/cover'
import { mayLeaveWork } from '../project/leaving'
import {
  isCloudPath,
  loadVersion,
  openProject,
  type TimelineVersion,
  takeCloudProject,
} from '../project/openProject'
import { ProjectSaver } from '../project/saver'
import { followName } from './followName'
import { followSeeks } from './followSeeks'
import { deleteForgotten } from './forgotten'
import { keepPlace, keepZoom } from './keepPlace'
import { keepPlaceIn, placeIn } from './places'
import { saveAs } from './saveAs'
import { createViewStore } from './view'
import { wishedForNewProjects } from './wishes'
import { workspaceOf } from './workspace'
import { writeTimeline } from './writeTimeline'

type SessionPhase =
  | { kind: 'loading' }
  | { kind: 'ready' }
  /** Nothing is saved in this phase: it would replace the timeline that could not be read. */
  | { kind: 'unreadable'; error: string; versions: TimelineVersion[] }

export interface EditorSession {
  editor: EditorContextValue
  phase: ReturnType<typeof createStore<SessionPhase>>
  dialog: ReturnType<typeof createStore<EditorDialog | null>>
  saver: ProjectSaver<ReturnType<EditorContextValue['getState']>>
  chooseVersion(id: string): Promise<void>
  /** Opens the project; answers what closes it again. */
  start(projectPath: string, leave: () => void): () => void
}

const log = (...values: unknown[]) => console.log('[EditorLayout]', ...values)

/** Whoever leaves a project and comes right back must find what was just written, and the project free. */
let lastLeaving: Promise<unknown> = Promise.resolve()

const closeProject = () =>
  mayFail('[EditorLayout] The project was not closed:', () => desktop().projectAPI.close())

export function createEditorSession(): EditorSession {
  const history = createEditorHistory(
    { ...editorInitialState, ...storedEffectLists() },
    {
      isHeld: isPointerHeld,
      isPressed: isPointerDown,
      onHeld: () =>
        globalToast.info('Gesperrte Clips und Spuren bleiben, wie sie sind, und Bild und Ton beieinander.'),
      onLostAlong: (clips) => globalToast.info(`Mit dem Bild gelöscht: ${clipsInWords(clips)}.`),
    },
  )
  const { dispatch, getState } = history
  const playhead = new PlayheadClock({ frameCache: decodedFrameCache, startsAfter: SOUND_ON_ITS_WAY })
  keepPlace(history, playhead, leavePlace)
  const zoom = new TimelineZoom()
  keepZoom(history, zoom)
  const layout = new LayoutStore()
  const shown = createViewStore(history, layout)
  const { view, change } = shown
  const phase = createStore<SessionPhase>({ kind: 'loading' })
  const dialog = createStore<EditorDialog | null>(null)
  // The keys that stop what plays don't reach it meanwhile.
  dialog.subscribe(() => dialog.get() && [playhead, getSourcePlayer()].map((player) => player?.pause()))

  const saver = new ProjectSaver({
    getState,
    isSame: hasSameContent,
    toTimeline: timelineStateOf,
    write: writeTimeline,
    findPath: async () => {
      if (phase.get().kind !== 'ready') return null
      return view.get().currentProjectPath ?? (await createLocalProject())
    },
    tellFailure: (message) => globalToast.error(message),
    afterSave(path, timeline, state, takenAt) {
      void ensureCover(desktop(), path, getState().media)
      void nameProject(path)
      const { projectId, currentProjectPath } = view.get()
      if (projectId && path === currentProjectPath)
        for (const feature of featuresWith('saved'))
          feature.saved({
            projectPath: path,
            projectId,
            projectName: getState().projectName,
            timeline,
            state,
            takenAt,
          })
    },
  })

  function leavePlace() {
    const { projectId } = view.get()
    if (!projectId || phase.get().kind !== 'ready') return
    const looks = savedFields(VIEW_FIELDS, getState())
    keepPlaceIn(projectId, { ...looks, playheadPosition: playhead.getTime(), zoom: zoom.pxPerSec })
  }

  /** The home page lists a project under the name that it has here. */
  async function nameProject(path: string) {
    const { projectName } = getState()
    const manifest = view.get().projectManifest
    if (!manifest || !projectName.trim() || projectName === manifest.name) return
    const answer = await desktop().projectAPI.setName(path, projectName)
    if (!answer.success) return console.warn('[EditorLayout] The project could not be renamed:', answer.error)
    const renamed = { projectId: manifest.project_id, projectPath: path, name: projectName }
    dispatchEvent(new CustomEvent(PROJECT_RENAMED_EVENT, { detail: renamed }))
  }

  /** A project that only the cloud has gets a folder with its first save. */
  async function createLocalProject(): Promise<string | null> {
    const { projectName, fps } = getState()
    const created = await desktop().projectAPI.create(projectName, { fps })
    const opened = created.success ? await desktop().projectAPI.open(created.projectPath) : created
    if (!opened.success) {
      globalToast.error(`Speichern fehlgeschlagen: ${opened.error}`)
      return null
    }
    showProject(opened.projectPath, opened.manifest)
    return opened.projectPath
  }

  const showProject = (path: string, manifest: ProjectManifest) =>
    change({ currentProjectPath: path, projectManifest: manifest, projectId: manifest.project_id })

  async function loadMedia(path: string, timeline: Partial<TimelineFile>): Promise<MediaItem[]> {
    const { mediaItems, recovered, assets } = await loadProjectMedia(desktop(), path, timeline)
    void mayFail('[EditorLayout] Removed media keep their files:', () =>
      deleteForgotten(view.get().projectId, path, assets ?? {}, timeline),
    )
    for (const { name } of recovered) log('Recovered media from timeline:', name)
    return mediaItems
  }

  let ended = new AbortController()
  let followers: (() => void)[] = []
  const stopFollowers = () => {
    for (const stop of followers.splice(0)) stop()
  }

  async function showTimeline(path: string, timeline: Partial<TimelineFile>) {
    const { signal } = ended
    const media = await loadMedia(path, timeline)
    if (signal.aborted) return
    const payload = loadProjectPayload(timeline, view.get().projectManifest)
    // The home page may have renamed the project since it was saved.
    payload.projectName = view.get().projectManifest?.name || payload.projectName
    // Nobody has worked in it yet.
    if (!timeline.editorExtensions) Object.assign(payload, wishedForNewProjects())
    const place = placeIn(view.get().projectId)
    Object.assign(payload, place, { editorExtensions: { ...payload.editorExtensions, ...place } })
    // Files that know none say 1.
    if (payload.zoom !== 1) zoom.setPxPerSec(payload.zoom)
    dispatch({ type: 'LOAD_PROJECT', payload })
    if (media.length > 0) dispatch({ type: 'LOAD_MEDIA', payload: media })
    dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: getState().lastCompositionId } })
    playhead.seek(payload.playheadPosition || 0)
    becomeReady()
    log('Project loaded successfully')
  }

  function becomeReady(isNew = true) {
    if (isNew) {
      history.clearHistory()
      saver.markClean(getState())
    }
    phase.set({ kind: 'ready' })
    followers = featuresWith('follow').map((feature) => feature.follow(editor))
    const { currentProjectPath: path, projectId = null } = view.get()
    if (!path) return
    const open: OpenProject = {
      path,
      id: projectId,
      state: getState,
      apply: (actions, options) => history.apply(actions, { apart: true, ...options }),
      save: (keepsVersion = true) => saver.save(keepsVersion),
      signal: ended.signal,
    }
    currentProject.set(open)
  }

  async function load(projectPath: string, leave: () => void, force = false) {
    const { signal } = ended
    // What was tried while it could only be looked at stays.
    const keepsOwn = force && saver.isDirty()
    stopFollowers()
    phase.set({ kind: 'loading' })
    if (isCloudPath(projectPath)) {
      const project = takeCloudProject()
      if (project) {
        dispatch({ type: 'LOAD_PROJECT', payload: project })
        if (project.media.length > 0) dispatch({ type: 'LOAD_MEDIA', payload: project.media })
      }
      becomeReady()
      return
    }
    const refuse = (message: string) => {
      console.error('[EditorLayout]', message)
      globalToast.error(message)
      leave()
    }
    const left = lastLeaving
    keepOpened(projectPath)
    try {
      // A run may be writing the project right now.
      await withProjectAlone(projectPath, async () => {
        await left
        if (signal.aborted) return
        // A copy made by hand brings the lock of its original along.
        const edit = { label: 'Trotzdem bearbeiten', run: () => void load(projectPath, leave, true) }
        let wayOut: typeof edit | undefined
        const asksToLook = (text: string) => {
          wayOut = edit
          return askConfirm({ title: 'Projekt ist schon offen', text, confirmLabel: 'Nur ansehen' })
        }
        const opened = await openProject(desktop(), projectPath, asksToLook, { force, keepsOwn })
        if (signal.aborted) return
        if (opened.kind === 'refused') return refuse(opened.message)
        showProject(opened.path, opened.manifest)
        if (opened.kind === 'opened') {
          if (opened.readOnly)
            globalToast.info(
              'Dieses Projekt lässt sich nur ansehen. Mit „Datei“ › „Speichern unter…“ arbeitest du in einer Kopie weiter.',
              12_000,
              wayOut && { ...wayOut, until: signal },
            )
          if (keepsOwn) becomeReady(false)
          else await showTimeline(opened.path, opened.timeline)
        } else phase.set({ kind: 'unreadable', error: opened.error, versions: opened.versions })
      })
    } catch (error) {
      if (!signal.aborted)
        refuse(`Fehler beim Laden des Projekts: ${error instanceof Error ? error.message : error}`)
    }
  }

  const dialogSetters = Object.fromEntries(
    EDITOR_DIALOGS.map((name) => [
      `setShow${name}`,
      (open: boolean) => dialog.set((current) => (open ? name : current === name ? null : current)),
    ]),
  ) as Pick<EditorContextValue, `setShow${EditorDialog}`>

  const editor: EditorContextValue = {
    ...dialogSetters,
    ...history,
    playhead,
    zoom,
    view,
    saveProject: saver.save,
    saveProjectAs: () => void saveAs({ getState, saver, view }),
    updateLayout: layout.updateLayout,
    resetLayout: layout.resetToDefault,
    setRightPanelTab: (rightPanelTab) => change({ rightPanelTab }),
    setInspectorRequest: (inspectorRequest) => change({ inspectorRequest }),
    setEditingSmartBin: (bin) => change({ editingSmartBin: bin }),
  }

  let shownComposition = getState().activeCompositionId
  const places = new Map<string, number>()
  const followProject = () => {
    // A workspace of its own also sets the clock.
    if (workspaceOf(view.get().projectManifest)) return
    const { fps, tracks, compositions, activeCompositionId } = getState()
    const end = timelineEnd(tracks)
    // A trim of the last clip must not carry the playhead along.
    const isOther = activeCompositionId !== shownComposition
    const left = compositions.find(({ id }) => id === shownComposition)?.tracks ?? []
    const time = playhead.getTime()
    // Who has gone on outside means the picture there, not that of the last look inside.
    const hasGoneOn = isOther && time !== places.get(shownComposition)
    const seen = hasGoneOn ? timeInside(activeCompositionId, time, left, fps || 30) : undefined
    const place = isOther ? (seen ?? places.get(activeCompositionId) ?? 0) : undefined
    if (isOther) places.set(shownComposition, time)
    shownComposition = activeCompositionId
    playhead.setFPS(fps || 30)
    playhead.setDuration(end > 0 && !isOther ? Math.max(end, time) : end)
    // A look into another composition loses no place.
    if (place !== undefined) playhead.seek(place)
  }

  return {
    editor,
    phase,
    dialog,
    saver,
    async chooseVersion(id) {
      const { currentProjectPath: path } = view.get()
      if (!path) return
      const answer = await loadVersion(desktop(), path, id)
      if ('error' in answer) globalToast.error(`Dieser Stand ist nicht lesbar: ${answer.error}`)
      else {
        await showTimeline(path, answer.timeline)
        await saver.save(true)
      }
    },
    start(projectPath, leave) {
      ended = new AbortController()
      // The window asks before it closes; until the answer the work is safe.
      const keepUnsaved = (event: BeforeUnloadEvent) => {
        leaveField()
        if (!saver.isDirty()) return
        void saver.save(true)
        event.preventDefault()
      }
      const ends = [
        history.subscribe(followProject),
        // Behind the film's length: what was just added at its end can be gone to.
        followSeeks(history, playhead),
        keepEffectLists(history),
        followName(history, shown),
        startAutosave({ subscribe: history.subscribe, isDirty: saver.isDirty, save: saver.save }),
        listen(window, { beforeunload: keepUnsaved, pagehide: leavePlace }),
        playhead.subscribeStatus(() => playhead.playing && playAlone(playhead)),
        askBeforeLeaving(() => mayLeaveWork(saver)),
      ]
      const loading = load(projectPath, leave)
      return () => {
        leavePlace()
        ended.abort()
        currentProject.set(null)
        stopFollowers()
        for (const end of ends) end()
        playhead.dispose()
        const saving = saver.isDirty() && view.get().currentProjectPath ? saver.save(true) : null
        const leaving = Promise.allSettled([loading, saving]).then(closeProject)
        lastLeaving = leaving
        void withProjectAlone(projectPath, () => leaving)
      }
    },
  }
}
