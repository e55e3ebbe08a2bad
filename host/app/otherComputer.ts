import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { messageOf } from '@/host/ground'
import { systemFolder } from '@/host/paths'
import { acquireLock, isFromHere, keepLockFresh, releaseLock } from '@/host/projects'
import { type ShellOptions, startShell } from '@/platform/shell'

const NOT_HERE = 0

/** The user's own browser profile is what the other one writes into. */
async function asksToStart(options: ShellOptions, computer: string): Promise<boolean> {
  const shell = await startShell({ ...options, profileDir: join(tmpdir(), 'asking') })
  const answer = await shell.showMessage(null, {
    type: 'warning',
    title: 'Zerquill läuft schon',
    message: `Zerquill ist mit deinen Einstellungen schon auf „${computer}“ geöffnet.`,
    detail:
      'Beende es zuerst dort: Laufen beide, gehen Einstellungen und Anmeldungen des einen verloren. Ist der andere Computer ausgeschaltet, kannst du es hier starten.',
    buttons: ['Nicht starten', 'Trotzdem starten'],
    cancelId: NOT_HERE,
  })
  await shell.stop()
  return answer !== NOT_HERE
}

/** A home folder may be there on several computers at once, as at schools; what lies in it takes one writer. */
export async function claimUserData(options: ShellOptions): Promise<boolean> {
  const userData = systemFolder('userData')
  try {
    const claim = await acquireLock(userData)
    // Nobody else runs here: a crash left that lock, and its process's number belongs to another program by now.
    const isElsewhere = !claim.success && !isFromHere(claim.lockInfo)
    if (isElsewhere && !(await asksToStart(options, claim.lockInfo.hostname))) return false
    if (!claim.success) await acquireLock(userData, { force: true })
    keepLockFresh(userData)
  } catch (error) {
    // On a full disk the application still opens.
    console.warn('[Main] The user-data folder could not be claimed:', messageOf(error))
  }
  return true
}

export const leaveUserData = () => releaseLock(systemFolder('userData'))
