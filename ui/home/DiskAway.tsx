import { type ReactNode, useState } from 'react'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { Button, Icon } from '@/ui/shell/kit'

/** Has the projects in another folder from now on; tells what went wrong. */
function useRoot(onChanged: () => void) {
  const [problem, setProblem] = useState('')
  const use = async (folder: string | null) => {
    const answer = await desktop().projectAPI.setRoot(folder)
    setProblem(answer.success ? '' : answer.error)
    onChanged()
  }
  return { problem, use }
}

const Notice = ({ text, hint, children }: { text: string; hint: string; children: ReactNode }) => (
  <div role="alert" className="flex items-center gap-3 rounded-xl border border-line bg-surface-2 p-4">
    <Icon name="hard_drive" size={24} className="text-warning" />
    <div className="flex min-w-0 flex-1 flex-col gap-0.5">
      <span className="text-[13px] font-medium wrap-anywhere">{text}</span>
      <span className="text-muted text-xs">{hint}</span>
    </div>
    {children}
  </div>
)

/** Says why the projects can't be reached, and lets whoever has lost their disk go on in another folder. */
export function DiskAway({ reason, onChanged }: { reason: string; onChanged: () => void }) {
  const { problem, use } = useRoot(onChanged)
  const choose = async () => {
    const [path] = await desktop().dialog.openFile({
      title: 'Ordner für Projekte',
      buttonLabel: 'Verwenden',
      properties: ['openDirectory', 'createDirectory'],
    })
    if (path) await use(path)
  }
  return (
    <Notice text={inWords(problem || reason)} hint="Sobald er wieder da ist, stehen deine Projekte hier.">
      <Button variant="secondary" onClick={() => void choose()}>
        Anderen Ordner verwenden…
      </Button>
    </Notice>
  )
}

/** The way back to the folder that was away, once it is there again. */
export function DiskBack({ folder, onChanged }: { folder: string; onChanged: () => void }) {
  const { problem, use } = useRoot(onChanged)
  return (
    <Notice
      text={problem ? inWords(problem) : `Dein früherer Projektordner „${folder}“ ist wieder da.`}
      hint="Kehrst du zurück, stehen auch die Projekte von hier dort."
    >
      <Button variant="ghost" onClick={() => void use(null)}>
        Hier bleiben
      </Button>
      <Button variant="secondary" onClick={() => void use(folder)}>
        Wieder verwenden
      </Button>
    </Notice>
  )
}
