// The greedy start finds the last marker of the link.
const VIDEO_ID = /^.*(?:youtu.be\/|v\/|\/u\/\w\/|embed\/|watch\?)\??v?=?([^#&?]*)/

/** The id of the video that a link of YouTube leads to, or false. */
export function youtube_parser(link: string | null | undefined): string | false {
  const id = VIDEO_ID.exec(link ?? '')?.[1]
  return id?.length === 11 ? id : false
}

const TYPED_ID = /^.*(?:youtu.be\/|v\/|u\/\w\/|embed\/|watch\?v=|[&?]v=)([^#&?]*)/

/** The same for a link as it is typed into an editor, where the id may also follow other parameters. */
export function typedVideoId(link: string): string | false {
  const id = TYPED_ID.exec(link)?.[1]
  return id?.length === 11 ? id : false
}

/** Of a stored link: whatever an editor has shown a preview of can be played. */
export const videoIdOf = (link: string | false | null | undefined): string | false =>
  !!link && (youtube_parser(link) || typedVideoId(link))

export type StillSize = 'mq' | 'hq' | 'maxres'

/** The address of the video's still picture; nothing for a link that leads to no video. */
export function videoStill(link: string | false | null | undefined, size: StillSize = 'mq'): string | undefined {
  const id = videoIdOf(link)
  return id ? `https://img.youtube.com/vi/${encodeURIComponent(id)}/${size}default.jpg` : undefined
}

export const playerAddress = (id: string, autoplay: boolean): string =>
  `https://www.youtube-nocookie.com/embed/${encodeURIComponent(id)}?${autoplay ? 'rel=0&autoplay=1' : 'autoplay=0'}`
