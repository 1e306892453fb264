import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

/**
 * Perl, because Node cannot make a socket's receive buffer small. The system's usual one takes megabytes that a slow line
 * would not have carried yet.
 */
const relay = `
  use Socket;
  use Time::HiRes qw(time sleep);
  my ($port, $rate) = @ARGV;
  socket(my $server, PF_INET, SOCK_STREAM, 0);
  setsockopt($server, SOL_SOCKET, SO_RCVBUF, pack('i', 4096));
  bind($server, sockaddr_in(0, INADDR_LOOPBACK));
  listen($server, 5);
  $| = 1;
  print +(sockaddr_in(getsockname($server)))[0], "\\n";
  $SIG{CHLD} = 'IGNORE';
  while (accept(my $client, $server)) {
    next if fork;
    socket(my $service, PF_INET, SOCK_STREAM, 0);
    connect($service, sockaddr_in($port, INADDR_LOOPBACK));
    if (!fork) {
      while (sysread($service, my $piece, 65536)) { syswrite($client, $piece) }
      shutdown($client, 2);
      exit;
    }
    my $free = time;
    while (my $size = sysread($client, my $piece, 2048)) {
      syswrite($service, $piece);
      print "$size\\n";
      $free = time if $free < time - 0.05;
      $free += $size / $rate;
      sleep($free - time) if $free > time;
    }
    shutdown($service, 1);
    exit;
  }
`

/** Passes connections on to the service's port, at a limited number of bytes per second. */
export async function startLine(port: number, bytesPerSecond: number) {
  const child = spawn('perl', ['-e', relay, String(port), String(bytesPerSecond)])
  const lines = createInterface({ input: child.stdout })
  const ownPort = await new Promise<number>(resolve => lines.once('line', line => resolve(Number(line))))
  let carried = 0
  lines.on('line', size => (carried += Number(size)))
  return {
    port: ownPort,
    /** The bytes that have gone to the service. */
    carried: () => carried,
    close: () => void child.kill(),
  }
}
