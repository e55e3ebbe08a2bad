import { useState } from 'react'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { Button, Icon } from '@/ui/shell/kit'

/** Says why the projects can't be reached, and lets whoever has lost their disk go on in another folder. */
export function DiskAway({ reason, onChanged }: { reason: string; onChanged: () => void }) {
  const [problem, setProblem] = useState('')
  const choose = async () => {
    const [path] = await desktop().dialog.openFile({
      title: 'Ordner für Projekte',
      buttonLabel: 'Verwenden',
      properties: ['openDirectory', 'createDirectory'],
    })
    if (!path) return
    const answer = await desktop().projectAPI.setRoot(path)
    setProblem(answer.success ? '' : answer.error)
    onChanged()
  }
  return (
    <div role="alert" className="flex items-center gap-3 rounded-xl border border-line bg-surface-2 p-4">
      <Icon name="hard_drive" size={24} className="text-warning" />
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <span className="text-[13px] font-medium wrap-anywhere">{inWords(problem || reason)}</span>
        <span className="text-muted text-xs">Sobald er wieder da ist, stehen deine Projekte hier.</span>
      </div>
      <Button variant="secondary" onClick={() => void choose()}>
        Anderen Ordner verwenden…
      </Button>
    </div>
  )
}
