import { unlessStopped } from '@/making/model'
import { realResearchDeps, researchPrompt } from '@/making/pro/assets/research'
import type { ProRunTurn } from '@/making/runs'
import type { RunChat } from '../progress'

/** Looks up what a film without videos is to speak of. */
export async function researchTopic({ text }: ProRunTurn, chat: RunChat): Promise<string> {
  const { signal, label, clock } = chat
  if (!text.trim()) {
    chat.notice('Kein Zielvideo und kein Text: der Sprechertext wird zum Thema der Referenz geschrieben.')
    return ''
  }
  label('Recherche zum Thema…')
  const look = () => researchPrompt(text, { ...realResearchDeps(signal), signal })
  const research = await clock
    .time('Recherche', look)
    .catch(unlessStopped('', '[ProPipeline] research failed — the request goes without it:', signal))
  label('')
  const count = research.split('\n').filter((line) => line.startsWith('- ')).length
  chat.notice(
    research
      ? `Kein Zielvideo: der Sprechertext wird geschrieben. Recherche zum Thema: ${count} Fundstelle(n).`
      : 'Kein Zielvideo: der Sprechertext wird geschrieben (die Recherche zum Thema hat nichts gefunden).',
  )
  return research
}
