import { type Handler, handle, type Sender } from '@/host/handlers'
import { PcAway } from './ask'
import { carried, unpacked, wantedPlace, withFiles } from './carry'
import { answerWhileAway, FILE_CHANNELS, HOST_CHANNELS, type HostChannel } from './channels'
import { invokeAt, type PcNotice } from './invoke'
import { connectedPc, type PcPlace } from './place'

/** What the PC tells reaches the window that asked, as if it were told here. */
function passOn(sender: Sender, { event, key, payload }: PcNotice) {
  const told = unpacked(payload) as never
  if (key === undefined) sender.notify(event as never, told)
  else sender.notifyKey(event as never, key, told)
}

async function ask(pc: PcPlace, message: HostChannel, sender: Sender, args: readonly unknown[]) {
  const { gone: signal } = sender
  const place = await wantedPlace(args)
  const bring = (value: unknown) => withFiles(pc, unpacked(value), place)
  let told: Promise<void> = Promise.resolve()
  const onNotice = (notice: PcNotice) => {
    // One that names files waits for them, and all later ones for it.
    told = told.then(async () => {
      const payload = FILE_CHANNELS.has(notice.event) ? await bring(notice.payload) : notice.payload
      passOn(sender, { ...notice, payload })
    })
    told.catch((error) => console.warn(`[Remote] ${notice.event}:`, error))
  }
  const sent = (await carried(pc, args, signal)) as unknown[]
  const answer = await invokeAt(pc, message, sent, { onNotice, signal })
  await told.catch(() => {})
  return FILE_CHANNELS.has(message) ? bring(answer) : unpacked(answer)
}

const forward =
  (pc: PcPlace, message: HostChannel) =>
  async (sender: Sender, ...args: unknown[]) => {
    try {
      return await ask(pc, message, sender, args)
    } catch (error) {
      const away = error instanceof PcAway && answerWhileAway(message)
      if (away) return away(error.message)
      throw error
    }
  }

/** Has the PC do the heavy work from now on. Where there is none, nothing changes. */
export function takeOverHeavyHandlers() {
  const pc = connectedPc()
  if (!pc) return
  for (const message of HOST_CHANNELS) handle(message, forward(pc, message) as Handler<typeof message>)
}
