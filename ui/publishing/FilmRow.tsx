import { TextInput } from '@/ui/shell/kit'
import type { PublishedFilm } from './films'
import { PostState } from './PostState'
import type { Post } from './posts'

interface FilmRowProps {
  film: PublishedFilm
  title: string
  post?: Post
  isChosen: boolean
  disabled: boolean
  onChoose: (isChosen: boolean) => void
  onTitle: (title: string) => void
}

/** One of several films: whether it goes along, under which title, and what became of it. */
export const FilmRow = ({ film, title, post, isChosen, disabled, onChoose, onTitle }: FilmRowProps) => (
  <li className="flex flex-col gap-2 rounded-lg border border-line p-2">
    <div className="flex items-center gap-3">
      <input
        type="checkbox"
        aria-label={`${film.downloadName} posten`}
        checked={isChosen}
        disabled={disabled}
        onChange={(event) => onChoose(event.target.checked)}
        className="size-4 accent-accent"
      />
      <div className="min-w-0 flex-1">
        <TextInput
          aria-label={`Titel von ${film.downloadName}`}
          value={title}
          disabled={disabled}
          onChange={onTitle}
          size="xs"
        />
        <p className="truncate pt-1 pl-2.5 text-muted text-xs" title={film.outputPath ?? undefined}>
          {film.downloadName}
        </p>
      </div>
    </div>
    {post && <PostState post={post} />}
  </li>
)
