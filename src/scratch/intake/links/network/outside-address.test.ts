import { expect, it } from 'vitest';
import { linkNetworkOf } from './link-network.ts';
import { defaultLookup, isPrivateAddress, outsideUrl } from './outside-address.ts';

const words = (text: string) => text.trim().split(/\s+/);

it('refuses inside addresses in every spelling, and what is no address', () => {
  const refused = words(`
    0.0.0.0 10.1.2.3 100.64.0.1 100.127.255.255 127.0.0.1 169.254.169.254 172.31.255.255 192.0.0.8 192.0.2.5
    192.88.99.1 192.168.0.1 198.19.0.1 198.51.100.1 203.0.113.1 224.0.0.1 255.255.255.255
    [::] [::1] ::ffff:127.0.0.1 ::FFFF:7f00:1 ::ffff:0:10.0.0.1 ::127.0.0.1 64:ff9b::192.168.1.1 64:ff9b:1::1 100::1
    2001::1 fd00::1 fe80::1%eth0 fec0::1 ff02::1 2001:db8::1 2002:0a00:0001::1 0:0:0:0:0:0:0:1
    example.com 1.2.3 8.8.8.8%x 1::2::3 ::ffff:8.8.8.256`);
  const allowed = words(`
    8.8.8.8 100.128.0.1 172.32.0.1 198.20.0.1 223.255.255.255
    [::ffff:8.8.8.8] 64:ff9b::8.8.8.8 2002:0808:0808::1 2001:4860:4860::8888 2606:4700::`);
  expect([...refused, ''].filter((address) => !isPrivateAddress(address))).toEqual([]);
  expect(allowed.filter(isPrivateAddress)).toEqual([]);
});

it('accepts only web addresses on web ports, without a login', () => {
  const refused = words(`
    https://user:word@a.test/ http://a.test:22/ http://a.test:8081/ file:///etc/passwd ftp://a.test/
    http://localhost/ http://A.LOCALHOST/ http://localhost./ a.test`);
  expect(refused.filter((link) => outsideUrl(link))).toEqual([]);
  expect(outsideUrl('https://A.test:80/x#part')?.href).toBe('https://a.test:80/x');
  expect(outsideUrl('../b', 'http://a.test:8443/x/y')?.href).toBe('http://a.test:8443/b');
});

it('lets no packaged application be turned to a site on this machine', () => {
  const env = { QX_DEV_LINK_SITE: '4000' };
  expect(linkNetworkOf(env, true).lookup).toBe(defaultLookup);
  expect(linkNetworkOf(env, false).lookup).not.toBe(defaultLookup);
});
