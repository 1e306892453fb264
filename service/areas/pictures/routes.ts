/*
 * Serves QR codes as PNG and portraits as SVG, each drawn when it is asked for. Most codes wrap an
 * address of the phone page, whose parameters tell it whether to scan a sign-in code or join a
 * lesson. The routes are open, so a picture loads without a session.
 */
import QRCode from 'qrcode'
import { ServiceError } from '../../core/errors'
import { Raw, type Router } from '../../core/router'
import { portrait } from './portraits'

const qrPicture = async (content: string) =>
  new Raw(await QRCode.toBuffer(content, { width: 400, margin: 1 }), 'image/png')

/** Generated pictures. The QR codes link to the phone page. */
export function pictureRoutes(routes: Router): void {
  // The token is not looked up here, so an expired one still gets a picture; the phone finds out
  // when it scans.
  routes.open('GET', '/qr/sign-in/{token}.png', ({ service, world, text }) =>
    qrPicture(service.phonePage(world, { scan: text('token') })),
  )

  routes.open('GET', '/qr/lesson/{code}.png', ({ service, world, text }) =>
    qrPicture(service.phonePage(world, { join: text('code') })),
  )

  routes.open('GET', '/qr/customer-service.png', ({ request }) =>
    qrPicture(`${request.base}/web/?page=/customer-service`),
  )

  // Leads to where a teacher verifies the school identity.
  routes.open('GET', '/qr/meeting-bind.png', ({ request }) => qrPicture(`${request.base}/authorize/bind`))

  // Both codes lead to the plain phone page, without parameters.
  for (const name of ['service-account', 'phone-bind']) {
    routes.open('GET', `/qr/${name}.png`, ({ service, world }) => qrPicture(service.phonePage(world)))
  }

  routes.open('GET', '/portraits/{id}.svg', ({ world, number }) => {
    // An id that is missing falls back to 0, and an id without a person answers 404.
    const person = world.people.get(number('id') ?? 0)
    if (!person) throw new ServiceError(404, 'nobody', { status: 404 })
    return new Raw(portrait(person), 'image/svg+xml')
  })

  routes.open('GET', '/default-avatar.svg', () => new Raw(portrait({ id: 0, name: '?' }), 'image/svg+xml'))

  // The university passes for a person here because a portrait needs just an id and a name.
  routes.open('GET', '/university.svg', ({ world }) => new Raw(portrait(world.university), 'image/svg+xml'))
}
