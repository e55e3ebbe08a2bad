import { samePath } from './alone'

/** A project that something is made for, to be found again once that is done. */
export interface ProjectPlace {
  projectPath: string | null
  /** Missing in what older versions have noted. */
  projectId?: string | null
}

/** Its id decides where both are known: a project gets another place, and a new one the place of a deleted one. */
export const isSameProject = (one: ProjectPlace, other: ProjectPlace): boolean =>
  one.projectId && other.projectId
    ? one.projectId === other.projectId
    : samePath(one.projectPath ?? '') === samePath(other.projectPath ?? '')

export const PROJECT_GONE = 'Dieses Projekt gibt es nicht mehr. Wurde sein Ordner verschoben oder gelöscht?'
