import { join } from 'node:path'
import { recordIn } from '@/common/basics'
import { jsonText, mayFail, readJsonNow, replaceFileNow } from '@/host/ground'
import { systemFolder } from './folders'

interface ProjectsConfig {
  projectsBasePath?: string
  [key: string]: unknown
}

const configPath = () => join(systemFolder('userData'), 'config.json')

const readConfig = (): ProjectsConfig => recordIn(readJsonNow(configPath()))

export const loadConfig = (): ProjectsConfig =>
  mayFail('[ProjectManager] Could not load config:', readConfig) ?? {}

/** The rest of it stays, also while it can't be read: then nothing is saved. */
export const saveConfig = (change: ProjectsConfig): boolean =>
  mayFail('[ProjectManager] Could not save config:', () => {
    replaceFileNow(configPath(), jsonText({ ...readConfig(), ...change }))
    return true
  }) ?? false

/** Where projects lie unless another folder was chosen. */
export const usualProjectsFolder = () =>
  process.env.ZRQ_PROJECTS_ROOT || join(systemFolder('documents'), 'Dravik Video Editor', 'Projects')
