// A project folder in memory for tests of whoever edits projects without their editor.
import { createEditorHistory, type OpenProject } from '@/common/editing'
import { project as projectState } from '@/common/editing/testing'
import { type EditorState, type TimelineFile, type TimelineState, timelineStateOf } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import type { ProjectApi } from './load'

/**
 * A trip through JSON, as a real file would take: the copy shares nothing with its source, and
 * fields that are undefined disappear.
 */
const plain = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/**
 * Stands in for the folder through the same api that real projects use. Without a manifest,
 * reading it fails as for a lost one.
 */
export function projectInMemory(path: string, state: EditorState = projectState([]), manifest?: object) {
  let clock = 0
  // The timeline's own version and duration win over the defaults, while saved_at comes last and
  // is new each time: s1 for the first state, s2 for the next write.
  const fileOf = (timeline: TimelineState) =>
    plain({ version: '1.0.0', duration: 0, ...timeline, saved_at: `s${++clock}` }) as unknown as TimelineFile
  let file = fileOf(timelineStateOf(state))
  const versions = new Map<string, TimelineFile>()
  const others = new Map<string, string>()
  const saves: TimelineFile[] = []
  const api = {
    timelineAPI: {
      load: async (_: string, version?: string) => {
        const timeline = version ? versions.get(version) : file
        // Handing out a copy keeps a reader from changing the file by accident.
        return timeline
          ? { success: true, timeline: plain(timeline) }
          : { success: false, error: 'Dieser Stand fehlt.' }
      },
      save: async (_: string, timeline: TimelineState) => {
        file = fileOf(timeline)
        // Only saves through the api are listed; what write puts there from outside is not.
        saves.push(file)
        return { success: true, savedAt: file.saved_at }
      },
    },
    assetAPI: { list: async () => ({ success: true, assets: {} }) },
    fs: {
      readFile: async (target: string) => {
        // Whatever path has not been written before answers with the manifest, not just
        // project.json.
        const text = others.get(target) ?? (manifest && JSON.stringify(manifest))
        return text
          ? { success: true, data: new TextEncoder().encode(text) }
          : { success: false, error: 'none' }
      },
      writeFile: async (target: string, text: string) => {
        // A target ending in /turn_3.json gives turn_3, the name under which load then finds that
        // version.
        const name = target.slice(target.lastIndexOf('/') + 1, -'.json'.length)
        if (name.startsWith('turn_')) versions.set(name, JSON.parse(text))
        else others.set(target, text)
        return { success: true }
      },
    },
  } as unknown as ProjectApi

  return {
    path,
    api,
    saves,
    versions,
    // The file itself and not a copy, so a test can change it in place.
    file: () => file,
    clips: () => file.tracks.flatMap(({ clips }) => clips.map(({ id }) => id)),
    /** What another window or run writes. */
    write: (next: EditorState) => void (file = fileOf(timelineStateOf(next))),
  }
}

/** An editor that has the project open, until it is closed. */
export function openEditor(
  path: string,
  state: EditorState,
  save: () => Promise<boolean> = async () => true,
  id: string | null = null,
) {
  const history = createEditorHistory(state)
  const open: OpenProject = {
    path,
    id,
    state: history.getState,
    // The edits stay apart unless the caller's options say otherwise, since those are spread last.
    apply: (actions, options) => history.apply(actions, { apart: true, ...options }),
    save,
    signal: new AbortController().signal,
  }
  currentProject.set(open)
  return { history, open, close: () => currentProject.set(null) }
}
