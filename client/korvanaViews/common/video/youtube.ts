/** Matches what stands before a video's id in the paths of YouTube's links, even those of short and live videos. */
const paths = String.raw`youtu.be\/|v\/|u\/\w\/|embed\/|shorts\/|live\/`
// The greedy start finds the last of these markers in the link.
const VIDEO_ID = new RegExp(`^.*(?:${paths}|watch\\?)\\??v?=?([^#&?]*)`)
/** Also finds an id that follows other parameters. */
const NAMED_ID = new RegExp(`^.*(?:${paths}|[&?]v=)([^#&?]*)`)

/** Returns the id of the video to which a YouTube link leads, or false. */
export function youtube_parser(link: string | null | undefined): string | false {
  const id = VIDEO_ID.exec(link ?? '')?.[1]
  return id?.length === 11 ? id : false
}

/** Returns the id of the video in a typed or stored link, or false. An editor's preview uses it like the player. */
export function videoIdOf(link: string | false | null | undefined): string | false {
  if (!link) return false
  const named = NAMED_ID.exec(link)?.[1]
  // The parameter's name comes first: "app=desktop" is as long as an id.
  return named?.length === 11 ? named : youtube_parser(link)
}

/** True for short clips, which are filmed with the phone held upright. */
export const isUpright = (link: string | false | undefined): boolean => !!link && link.includes('/shorts/')

export type StillSize = 'mq' | 'hq' | 'maxres'

/** Returns the address of the video's still, or nothing for a link that leads to no video. */
export function videoStill(link: string | false | null | undefined, size: StillSize = 'mq'): string | undefined {
  const id = videoIdOf(link)
  return id ? `https://img.youtube.com/vi/${encodeURIComponent(id)}/${size}default.jpg` : undefined
}

/** Returns the address of the player. With `autoplay` it also tells the page when it is ready (see `VideoFrame`). */
export const playerAddress = (id: string, autoplay: boolean): string =>
  `https://www.youtube-nocookie.com/embed/${encodeURIComponent(id)}?${
    autoplay ? `rel=0&autoplay=1&enablejsapi=1&origin=${encodeURIComponent(location.origin)}` : 'autoplay=0'}`

export const watchAddress = (id: string): string => `https://www.youtube.com/watch?v=${encodeURIComponent(id)}`
