import azure from '@lobehub/icons-static-svg/icons/azureai.svg?raw';
import cloudflare from '@lobehub/icons-static-svg/icons/cloudflare.svg?raw';
import doubao from '@lobehub/icons-static-svg/icons/doubao.svg?raw';
import fireworks from '@lobehub/icons-static-svg/icons/fireworks.svg?raw';
import grok from '@lobehub/icons-static-svg/icons/grok.svg?raw';
import groq from '@lobehub/icons-static-svg/icons/groq.svg?raw';
import novita from '@lobehub/icons-static-svg/icons/novita.svg?raw';
import openrouter from '@lobehub/icons-static-svg/icons/openrouter.svg?raw';
import siliconcloud from '@lobehub/icons-static-svg/icons/siliconcloud.svg?raw';
import together from '@lobehub/icons-static-svg/icons/together.svg?raw';
import vercel from '@lobehub/icons-static-svg/icons/vercel.svg?raw';
import zai from '@lobehub/icons-static-svg/icons/zai.svg?raw';
import { VENDOR_LOGOS } from './agents.ts';
import { logoOf, type Logo } from './logo.ts';

const { google, ...vendors } = VENDOR_LOGOS;

/** Whoever sells access to models, by the id under which the user adds a key. */
export const PROVIDER_GLYPHS: Readonly<Record<string, Logo>> = {
  ...vendors,
  ...(google && { gemini: google }),
  azure: logoOf(azure),
  cloudflare: logoOf(cloudflare),
  doubao: logoOf(doubao),
  fireworks: logoOf(fireworks),
  grok: logoOf(grok),
  groq: logoOf(groq),
  novita: logoOf(novita),
  openrouter: logoOf(openrouter),
  siliconflow: logoOf(siliconcloud),
  together: logoOf(together),
  vercel: logoOf(vercel),
  zai: logoOf(zai),
};
