/*
 * Connects the app's `social:` messages to one social service, which it builds with its secret
 * store, link opener and polling pause, and returns for further use. Sign-ins and posts run under
 * names, which is how a later message can cancel them.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { cancelNamed, failed, runNamed } from '@/host/ground'
import { handle, handleAnswering } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import { openSecretStore } from '@/platform/secrets'
import { openOutside } from '@/platform/shell'
import { createSocial } from './service'

const POLL_MS = 5000
const nameOf = (jobId: string) => `post ${jobId}`
/**
 * One name serves all platforms, so a new sign-in ends a running one whichever platform that was
 * for.
 */
const SIGN_IN = nameOf('connect')

/** Posts finished films to the user's own accounts. */
export function registerSocialPublishHandlers() {
  const userData = systemFolder('userData')
  const social = createSocial({
    userData,
    secrets: openSecretStore(userData),
    openLink: openOutside,
    // The sleep rejects as soon as the signal aborts, so a cancelled post does not sit out the
    // rest of its five seconds.
    pause: (signal) => sleep(POLL_MS, undefined, { signal }),
  })
  const success = true as const
  handleAnswering('social:status', async () => ({ success, platforms: await social.status() }))
  handleAnswering('social:setCredentials', async (_, platform, credentials) => ({
    success,
    platform: await social.setCredentials(platform, credentials),
  }))
  handleAnswering('social:connect', async (sender, platform) => {
    // Whoever asks again has left the page of the first sign-in, which would keep the port.
    cancelNamed(SIGN_IN)
    const connect = (signal: AbortSignal) => social.connect(platform, signal)
    return { success, platform: await runNamed(SIGN_IN, connect, sender.gone) }
  })
  handleAnswering('social:disconnect', async (_, platform) => ({
    success,
    platform: await social.disconnect(platform),
  }))
  // The job's id makes up the name, and `social:cancel` has to send the same id to reach this
  // post.
  handleAnswering('social:post', async (sender, platform, video, jobId) => ({
    success,
    result: await runNamed(
      nameOf(jobId),
      (signal) =>
        social.post(platform, video, {
          signal,
          tell: (progress) => sender.notify('social:progress', { jobId, platform, ...progress }),
        }),
      sender.gone,
    ),
  }))
  handle('social:cancel', (_, jobId) => ({ success, cancelled: cancelNamed(nameOf(jobId)) }))
  handle('social:open', async (_, url) => {
    // An address that can't be parsed gives null and fails this test just as any scheme other than
    // https does.
    if (URL.parse(url)?.protocol !== 'https:') return failed('Kein Web-Link.')
    const error = await openOutside(url)
    return error ? failed(error) : { success }
  })
  return social
}
