import { realMusicDeps } from '@/making/music'
import * as pro from '@/making/pro'
import * as projects from '@/making/world/projects'
import { App } from './App'

const parts = { ...pro, ...projects, realMusicDeps }

declare global {
  /** What background runs do with a project. */
  var closedProjects: typeof parts | undefined
}

globalThis.closedProjects = parts

/** The whole application, with what changes, captions and renders projects that no editor has open. */
export default App
