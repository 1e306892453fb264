/*
 * Answers for outside video sites, by host name. The player hosts return a page that shows the
 * requested address and its fields as text, while the Bilibili API host computes a page list from
 * the digits of the video id. Nothing is stored, so equal requests get equal answers.
 */
import { bilibiliApiHost, videoPlayerHosts } from '../../core/address'
import type { Area } from '../../core/area'
import { Raw, type Call, type Router } from '../../core/router'

const playerPaths = [
  '/embed/{id}',
  '/programs/view/html5embed.action',
  '/iframe/player.html',
  '/openplay.html',
  '/player.html',
]

/**
 * Writes each sign as its character number, 60 for less-than, so that a field's value can't open a
 * tag. Quotes may stay, because the text goes between tags and not into an attribute.
 */
const escaped = (text: string) => text.replace(/[&<>]/g, sign => `&#${sign.charCodeAt(0)};`)

function echo({ request: { base, path, fields } }: Call): Raw {
  const lines = [base + path, ...Object.entries(fields).map(([name, value]) => `${name} = ${String(value)}`)]
  const style = 'margin:0;height:100vh;display:grid;place-content:center;background:#14181f;color:#dde'
  const body = `<body style="${style}"><pre style="font-size:15px;line-height:1.7">▶ ${escaped(lines.join('\n'))}</pre>`
  return new Raw(`<!doctype html><meta charset="utf-8">${body}`, 'text/html; charset=utf-8')
}

const playerRoutes = (routes: Router) => playerPaths.forEach(path => routes.open('GET', path, echo))

/** Every video has three pages, except those without digits in their id. */
function pageListRoutes(routes: Router): void {
  routes.open('GET', '/x/player/pagelist', ({ text }) => {
    // BV1x4y7 gives 147, and so the cids 148, 149 and 150. Without digits the result is 0, which
    // selects the -404 answer below.
    const start = Number(text('bvid').replace(/\D/g, ''))
    const data = [1, 2, 3].map(page => ({ page, cid: start + page }))
    return new Raw(JSON.stringify(start ? { code: 0, data } : { code: -404 }), 'application/json')
  })
}

/** Plays the outside video sites: each player page shows what it was asked for. */
export const videoSites: Area = {
  hostRoutes: {
    ...Object.fromEntries(videoPlayerHosts.map(host => [host, playerRoutes])),
    [bilibiliApiHost]: pageListRoutes,
  },
}
