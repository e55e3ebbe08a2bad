import { useEffect, useState } from 'react'
import { counted } from '@/common/basics'
import { endingAll } from '@/common/store'
import type { DialogProps } from '@/ui/editor/features'
import { OldFilmNote, useRenewal } from '@/ui/export'
import { Button, DialogFooter, ErrorBanner, Modal, SmallButton, TextInput, toggled } from '@/ui/shell/kit'
import { useStoreSelector, useWritten } from '@/ui/shell/store'
import { runResultProjectName, TITLE_LETTERS } from './films'
import { NoFilm } from './NoFilm'
import { PlatformPicker } from './PlatformPicker'
import { NO_TEXTS, PostFields, postOrder } from './PostFields'
import { PostState } from './PostState'
import { publishBlocker } from './platforms'
import { forgetEnded, isUnderWay, posts, postVideos, watchPostsOf } from './posts'
import { useAccounts } from './useAccounts'
import { useFilms } from './useFilms'

const TITLE = 'Mehrere Videos posten'

/** Posts several films to one account, one after another. The uploads go on when this is closed. */
export function BatchPublishDialog({ onClose }: DialogProps) {
  const { films, choose, projectPath } = useFilms(true)
  const renewal = useRenewal()
  const accounts = useAccounts()
  const [platform, setPlatform] = useState(() => posts.get().find(isUnderWay)?.platform ?? 'youtube')
  const [texts, setTexts] = useWritten(`${projectPath} posts`, NO_TEXTS)
  const [titles, setTitles] = useWritten<Readonly<Record<string, string>>>('titles of posts', {})
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set())
  const all = useStoreSelector(posts)
  useEffect(forgetEnded, [])
  useEffect(() => endingAll(...(films ?? []).map(({ outputPath }) => watchPostsOf(outputPath!))), [films])
  const add = async () => {
    const added = await choose()
    setChosen(new Set([...chosen, ...added.map(({ outputPath }) => outputPath!)]))
  }
  if (!films) return null
  if (films.length === 0) return <NoFilm title={TITLE} onClose={onClose} onChoose={() => void add()} />

  const state = accounts.platforms?.[platform]
  const isReady = state && !publishBlocker(state)
  const isBusy = Boolean(accounts.action) || all.some(isUnderWay)
  const postOf = (path: string) => all.find((post) => post.filePath === path && post.platform === platform)
  const due = films.filter(
    ({ outputPath }) => chosen.has(outputPath!) && postOf(outputPath!)?.status !== 'done',
  )
  const titleOf = (film: (typeof films)[number]) =>
    titles[film.outputPath!] ?? postOf(film.outputPath!)?.title ?? runResultProjectName(film)
  const submit = () => {
    const textsOf = (film: (typeof films)[number]) => ({ ...texts, title: titleOf(film) })
    void postVideos(due.map((film) => postOrder(platform, state!, film.outputPath!, textsOf(film))))
  }
  return (
    <Modal
      title={TITLE}
      icon="share"
      width={600}
      backdropCloses={false}
      onClose={onClose}
      footer={
        <DialogFooter>
          <Button variant="ghost" size="md" onClick={onClose}>
            Schließen
          </Button>
          {isReady && (
            <Button size="md" disabled={isBusy || due.length === 0} onClick={submit}>
              {counted(due.length, 'Video', 'Videos')} auf {state.label} posten
            </Button>
          )}
        </DialogFooter>
      }
    >
      <ul aria-label="Videos" className="flex flex-col gap-2">
        {films.map((film) => {
          const path = film.outputPath!
          const post = postOf(path)
          return (
            <li key={path} className="flex flex-col gap-2 rounded-lg border border-line p-2">
              <div className="flex items-center gap-3">
                <input
                  type="checkbox"
                  aria-label={`${film.downloadName} posten`}
                  checked={chosen.has(path)}
                  disabled={isBusy}
                  onChange={() => setChosen(toggled(chosen, path))}
                  className="size-4 accent-accent"
                />
                <div className="min-w-0 flex-1">
                  <TextInput
                    aria-label={`Titel von ${film.downloadName}`}
                    value={titleOf(film)}
                    maxLength={platform === 'youtube' ? TITLE_LETTERS : undefined}
                    disabled={isBusy}
                    onChange={(title) => setTitles({ ...titles, [path]: title })}
                    size="xs"
                  />
                  <p className="truncate pt-1 pl-2.5 text-muted text-xs" title={path}>
                    {film.downloadName}
                  </p>
                </div>
              </div>
              {post ? <PostState post={post} /> : <OldFilmNote film={film} onRenew={renewal(path)} />}
            </li>
          )
        })}
      </ul>
      <SmallButton className="self-start" onClick={() => void add()}>
        Dateien hinzufügen…
      </SmallButton>
      <PlatformPicker accounts={accounts} chosen={platform} disabled={isBusy} onChoose={setPlatform} />
      {isReady && (
        <PostFields withoutTitle {...{ platform, state, texts }} disabled={isBusy} onChange={setTexts} />
      )}
      <ErrorBanner error={accounts.error} />
    </Modal>
  )
}
