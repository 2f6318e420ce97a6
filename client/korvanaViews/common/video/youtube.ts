/** What stands before the id of a video in the paths of YouTube's links: of short and of live ones too. */
const paths = String.raw`youtu.be\/|v\/|u\/\w\/|embed\/|shorts\/|live\/`
// The greedy start finds the last marker of the link.
const VIDEO_ID = new RegExp(`^.*(?:${paths}|watch\\?)\\??v?=?([^#&?]*)`)
/** The id may also follow other parameters. */
const NAMED_ID = new RegExp(`^.*(?:${paths}|[&?]v=)([^#&?]*)`)

/** The id of the video that a link of YouTube leads to, or false. */
export function youtube_parser(link: string | null | undefined): string | false {
  const id = VIDEO_ID.exec(link ?? '')?.[1]
  return id?.length === 11 ? id : false
}

/** Of a link as it is typed or stored: what an editor shows a preview of is what plays. */
export function videoIdOf(link: string | false | null | undefined): string | false {
  if (!link) return false
  const named = NAMED_ID.exec(link)?.[1]
  // First by its name: "app=desktop" is as long as an id.
  return named?.length === 11 ? named : youtube_parser(link)
}

/** Short clips are filmed with the phone held upright. */
export const isUpright = (link: string | false | undefined): boolean => !!link && link.includes('/shorts/')

export type StillSize = 'mq' | 'hq' | 'maxres'

/** The address of the video's still picture; nothing for a link that leads to no video. */
export function videoStill(link: string | false | null | undefined, size: StillSize = 'mq'): string | undefined {
  const id = videoIdOf(link)
  return id ? `https://img.youtube.com/vi/${encodeURIComponent(id)}/${size}default.jpg` : undefined
}

/** What is to play at once also tells the page around it when it is ready (see `VideoFrame`). */
export const playerAddress = (id: string, autoplay: boolean): string =>
  `https://www.youtube-nocookie.com/embed/${encodeURIComponent(id)}?${
    autoplay ? `rel=0&autoplay=1&enablejsapi=1&origin=${encodeURIComponent(location.origin)}` : 'autoplay=0'}`

export const watchAddress = (id: string): string => `https://www.youtube.com/watch?v=${encodeURIComponent(id)}`
