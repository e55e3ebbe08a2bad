import type { ProjectManifest } from '@/common/project'
import { changeJsonFile, readJsonFile, type SafeWriteOptions } from '@/host/ground'
import { manifestPath } from './layout'

export const isManifest = (value: unknown): value is ProjectManifest =>
  Boolean(value && typeof value === 'object' && (value as ProjectManifest).project_id)

export const readManifest = (projectPath: string) => readJsonFile<ProjectManifest>(manifestPath(projectPath))

/** Every change of a manifest goes through here: saves, titles and cover runs must not undo each other. */
export const changeManifest = (
  projectPath: string,
  change: (manifest: ProjectManifest) => ProjectManifest | undefined,
  options?: SafeWriteOptions,
) => changeJsonFile(manifestPath(projectPath), change, options)
