import { editorSettings } from '@/ui/settings'

const AFTER_EDIT_MS = 2000
/** A full or missing disk may be back soon. */
const AFTER_FAILURE_MS = 10_000

interface AutosaveOptions {
  subscribe(listener: () => void): () => void
  isDirty(): boolean
  /** With or without a state that one can return to. */
  save(keepsVersion: boolean): Promise<boolean>
}

const isBackupDue = (last: number) =>
  editorSettings.get('project.createBackups') !== false &&
  performance.now() - last >= (Number(editorSettings.get('project.backupInterval')) || 300) * 1000

/** Saves a while after the last edit, and at the latest after the interval that the user set. */
export function startAutosave({ subscribe, isDirty, save }: AutosaveOptions): () => void {
  let afterEdit: ReturnType<typeof setTimeout> | null = null
  let latest: ReturnType<typeof setTimeout> | null = null
  let hasEnded = false
  let backedUpAt = performance.now()
  const clear = () => {
    if (afterEdit) clearTimeout(afterEdit)
    if (latest) clearTimeout(latest)
    afterEdit = latest = null
  }
  const run = () => {
    clear()
    if (!isDirty()) return
    const keepsVersion = isBackupDue(backedUpAt)
    void save(keepsVersion).then((isSaved) => {
      if (isSaved && keepsVersion) backedUpAt = performance.now()
      if (!isSaved && !hasEnded) afterEdit ??= setTimeout(run, AFTER_FAILURE_MS)
    })
  }
  const plan = () => {
    if (editorSettings.get('general.autoSave') === false) return clear()
    if (!isDirty()) return
    if (afterEdit) clearTimeout(afterEdit)
    afterEdit = setTimeout(run, AFTER_EDIT_MS)
    const seconds = Number(editorSettings.get('general.autoSaveInterval')) || 60
    latest ??= setTimeout(run, seconds * 1000)
  }
  const ends = [subscribe(plan), editorSettings.on('change', plan)]
  return () => {
    hasEnded = true
    for (const end of ends) end()
    clear()
  }
}
