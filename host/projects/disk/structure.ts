/*
 * Lays out the empty files and folders of a draft in a folder beside the projects root. The name
 * is checked, the base folder made and the resulting path checked again before anything is written
 * for the draft; a failure up to there ends in a refusal without a project path. After that the
 * items are made one by one, and one that fails is noted in the report while the rest go on.
 */
import { writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { validateProjectName } from '@/common/names'
import { ensureFolder, messageOf, pathExists } from '@/host/ground'
import { validateProjectPath } from '@/host/paths'
import { getBasePath as projectsRoot } from './root'

/**
 * The list below is split at blanks, so neither this path nor any other entry may contain one.
 */
const MATTING = 'matting/733057c2a38206104150f436cfb8ab09'

/** What lies in a draft, in the order it is made; folders end with a slash. */
const ITEMS = `
.locked attachment_editing attachment_pc_common draft.extra draft_agency_config draft_biz_config draft_content
draft_content.json.bak draft_cover draft_meta_info draft_settings draft_virtual_store key_value performance_opt_info
template.tmp template-2.tmp
adjust_mask/
common_attachment/
common_attachment/aigc_aigc_generate common_attachment/attachment_action_scene
common_attachment/attachment_gen_ai_info common_attachment/attachment_plugin_draft
common_attachment/attachment_script_video
matting/ ${MATTING}/ ${MATTING}/2/ ${MATTING}/2/matting_result ${MATTING}/2/mocf
${MATTING}/2/mask/ ${MATTING}/2/mask/0 ${MATTING}/2/maskinfo/ ${MATTING}/2/maskinfo/0
qr_upload/
Resources/ Resources/audioAlg/ Resources/digitalHuman/ Resources/digitalHuman/audio/
Resources/digitalHuman/bsinfo/ Resources/digitalHuman/video/ Resources/videoAlg/
smart_crop/ subdraft/`
  .trim()
  .split(/\s+/)

interface StructureReport {
  success: boolean
  /**
   * Set for a refusal only; when single items fail, the reasons are in the list of errors.
   */
  error?: string
  projectPath?: string
  created: string[]
  skipped: string[]
  errors: { path: string; message: string }[]
}

const refused = (error: string): StructureReport => ({
  success: false,
  error,
  created: [],
  skipped: [],
  errors: [],
})

/** Beside the projects root, wherever that is now. */
export const getBasePath = () => join(dirname(projectsRoot()), 'com.tovaeditor.draft')

const log = (text: string) => console.log(`[ProjectStructure] ${text}`)
const logError = (text: string, ...values: unknown[]) =>
  console.error(`[ProjectStructure] ${text}`, ...values)

/** Lays out an empty draft. What is there stays, so an unfinished one is completed by a second call. */
export async function createProjectStructure(projectName: string): Promise<StructureReport> {
  log(`Erstelle Struktur für: "${projectName}"`)
  const name = validateProjectName(projectName)
  if (!name.valid) {
    logError(`Validierung fehlgeschlagen: ${name.error}`)
    return refused(name.error)
  }
  const root = getBasePath()
  try {
    await ensureFolder(root)
  } catch (error) {
    logError(`Basis-Ordner nicht nutzbar: ${root}`, error)
    return refused(`Basis-Ordner nicht nutzbar: ${root} (${messageOf(error)})`)
  }
  log(`Basis-Ordner bereit: ${root}`)
  const projectPath = join(root, projectName)
  try {
    validateProjectPath(projectPath, root)
  } catch (error) {
    logError(`Pfad ausserhalb der Basis abgelehnt: ${projectName}`)
    return refused(`Ungültiger Projektname: ${messageOf(error)}`)
  }
  log(`Projekt-Pfad: ${projectPath}`)
  log(`${ITEMS.length} Elemente zu erstellen`)

  const report: StructureReport = { success: true, projectPath, created: [], skipped: [], errors: [] }
  for (const item of ITEMS) {
    // Without its slash, "matting/" is reported as a plain path like the files are. Whether it is
    // a folder must therefore be read from the item, not from the path.
    const path = join(projectPath, item).replace(/[/\\]$/, '')
    try {
      const isFolder = item.endsWith('/')
      // The first item, .locked, needs this: no entry stands for the project folder itself, so it
      // is made here.
      if (!isFolder) await ensureFolder(dirname(path))
      // Writing without this check would empty a file that a draft in use has already filled.
      if (await pathExists(path)) {
        report.skipped.push(path)
        continue
      }
      if (isFolder) await ensureFolder(path)
      else await writeFile(path, '')
      report.created.push(path)
    } catch (error) {
      logError(`Fehler bei ${path}:`, error)
      report.errors.push({ path, message: messageOf(error) })
    }
  }
  const { created, skipped, errors } = report
  log(`Abgeschlossen: ${created.length} erstellt, ${skipped.length} übersprungen, ${errors.length} Fehler`)
  // One failed item is enough for a failure, but the path and the lists stay in the answer, so the
  // caller sees how far it got.
  return { ...report, success: errors.length === 0 }
}
