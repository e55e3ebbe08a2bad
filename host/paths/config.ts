import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { jsonText, messageOf, replaceFileNow } from '@/host/ground'
import { systemFolder } from './folders'

interface ProjectsConfig {
  projectsBasePath?: string
  [key: string]: unknown
}

const configPath = () => join(systemFolder('userData'), 'config.json')

export function loadConfig(): ProjectsConfig {
  try {
    if (!existsSync(configPath())) return {}
    const config = JSON.parse(readFileSync(configPath(), 'utf8'))
    return config && typeof config === 'object' ? config : {}
  } catch (error) {
    console.warn('[ProjectManager] Could not load config:', messageOf(error))
    return {}
  }
}

export function saveConfig(config: ProjectsConfig): boolean {
  try {
    replaceFileNow(configPath(), jsonText(config))
    return true
  } catch (error) {
    console.error('[ProjectManager] Could not save config:', messageOf(error))
    return false
  }
}

/** Where projects lie unless another folder was chosen. */
export const usualProjectsFolder = () =>
  process.env.ZRQ_PROJECTS_ROOT || join(systemFolder('documents'), 'Dravik Video Editor', 'Projects')
