import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { messageOf } from '@/common/basics'

/** On a full disk the application still opens, with what stood there before: its user has to make room in it. */
export async function writeIfPossible(file: string, text: string) {
  const part = `${file}.part`
  try {
    await writeFile(part, text)
    await rename(part, file)
  } catch (error) {
    console.warn(`[Shell] ${file} stays as it was:`, messageOf(error))
    await rm(part, { force: true }).catch(() => {})
  }
}

/** The browser's own offers, to translate a page or to keep a password, have no place in an application. */
export async function quietProfile(profileDir: string) {
  const folder = join(profileDir, 'Default')
  const file = join(folder, 'Preferences')
  const preferences = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}))
  // A maximised window of the last start would be in view before its page.
  const { app_window_placement: _, ...browser } = preferences.browser ?? {}
  const quiet = {
    ...preferences,
    browser,
    translate: { ...preferences.translate, enabled: false },
    credentials_enable_service: false,
    profile: { ...preferences.profile, password_manager_enabled: false },
    autofill: { ...preferences.autofill, profile_enabled: false, credit_card_enabled: false },
  }
  await mkdir(folder, { recursive: true })
  await writeIfPossible(file, JSON.stringify(quiet))
}
