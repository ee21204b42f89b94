import type { Device } from './installation/device.ts';
import { Story } from './story.ts';

/** Three devices of one clinic, on a network without troubles, which work offline until they sync. */
export async function meetThreeDevices() {
  const story = await Story.begin(1);
  const [a, b, c] = story.members.map(({ device }) => device);
  if (!a || !b || !c) throw new Error('The clinic has three devices.');
  return {
    network: story.network,
    a,
    b,
    c,
    sync: (device: Device) => story.sync(device),
    /** What two of them wrote is joined when the second one sends, sent again, and only then reaches the first. */
    async syncAll(...devices: Device[]) {
      for (const device of [...devices, ...devices, ...devices]) await story.sync(device);
    },
  };
}
