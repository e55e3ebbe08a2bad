/*
 * Settles where a project's cover lies, for reading and writing alike.
 */
import { join } from 'node:path'

export const coverPath = (projectPath: string) => join(projectPath, 'draft_cover.jpg')
