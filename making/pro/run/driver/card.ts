import { clearCardForQwen } from '@/making/generation'
import type { RunChat } from '../progress'

/** What analysed or spoke makes room for the local language model. */
export async function freeCard({ label, clock }: RunChat): Promise<void> {
  label('Grafikkarte wird für Qwen freigegeben…')
  await clock.time('Grafikkarte freigeben', () => clearCardForQwen()).catch(() => {})
  label('')
}
