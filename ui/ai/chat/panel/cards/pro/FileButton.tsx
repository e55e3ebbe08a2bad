import type { MessageOf } from '@/making/chat/messages'
import { Icon, SmallButton } from '@/ui/shell/kit'
import { tellRefusal } from '@/ui/shell/toast'

function download(url: string, name = '') {
  const link = document.createElement('a')
  link.href = url
  link.download = name
  link.click()
}

export const sizeOf = ({ sizeMb }: Pick<MessageOf<'pro_video'>, 'sizeMb'>): string | null =>
  sizeMb ? `${String(sizeMb).replace('.', ',')} MB` : null

/** Opens the film's file, or loads the film where there is none. */
export function FileButton({ message, video }: { message: MessageOf<'pro_video'>; video: string | null }) {
  const { outputPath, downloadName } = message
  const size = sizeOf(message)
  if (outputPath)
    return (
      <SmallButton
        title={outputPath}
        onClick={() => void tellRefusal(globalThis.desktopApi?.shell.openPath(outputPath))}
      >
        <Icon name="movie" size={14} />
        {size ?? 'Datei öffnen'}
      </SmallButton>
    )
  if (!video || video.startsWith('local-media:')) return null
  return (
    <SmallButton onClick={() => download(video, downloadName)}>
      <Icon name="download" size={14} />
      {size ?? 'Download'}
    </SmallButton>
  )
}
