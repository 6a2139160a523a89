import airtable from 'simple-icons/icons/airtable.svg?raw';
import asana from 'simple-icons/icons/asana.svg?raw';
import atlassian from 'simple-icons/icons/atlassian.svg?raw';
import cloudflare from 'simple-icons/icons/cloudflare.svg?raw';
import discord from 'simple-icons/icons/discord.svg?raw';
import docker from 'simple-icons/icons/docker.svg?raw';
import dropbox from 'simple-icons/icons/dropbox.svg?raw';
import figma from 'simple-icons/icons/figma.svg?raw';
import firebase from 'simple-icons/icons/firebase.svg?raw';
import github from 'simple-icons/icons/github.svg?raw';
import gitlab from 'simple-icons/icons/gitlab.svg?raw';
import gmail from 'simple-icons/icons/gmail.svg?raw';
import go from 'simple-icons/icons/go.svg?raw';
import google from 'simple-icons/icons/google.svg?raw';
import googlecalendar from 'simple-icons/icons/googlecalendar.svg?raw';
import googledocs from 'simple-icons/icons/googledocs.svg?raw';
import googledrive from 'simple-icons/icons/googledrive.svg?raw';
import googlesheets from 'simple-icons/icons/googlesheets.svg?raw';
import grafana from 'simple-icons/icons/grafana.svg?raw';
import hubspot from 'simple-icons/icons/hubspot.svg?raw';
import huggingface from 'simple-icons/icons/huggingface.svg?raw';
import kubernetes from 'simple-icons/icons/kubernetes.svg?raw';
import linear from 'simple-icons/icons/linear.svg?raw';
import mongodb from 'simple-icons/icons/mongodb.svg?raw';
import netlify from 'simple-icons/icons/netlify.svg?raw';
import notion from 'simple-icons/icons/notion.svg?raw';
import obsidian from 'simple-icons/icons/obsidian.svg?raw';
import postgresql from 'simple-icons/icons/postgresql.svg?raw';
import postman from 'simple-icons/icons/postman.svg?raw';
import python from 'simple-icons/icons/python.svg?raw';
import react from 'simple-icons/icons/react.svg?raw';
import reddit from 'simple-icons/icons/reddit.svg?raw';
import redis from 'simple-icons/icons/redis.svg?raw';
import rust from 'simple-icons/icons/rust.svg?raw';
import sentry from 'simple-icons/icons/sentry.svg?raw';
import shopify from 'simple-icons/icons/shopify.svg?raw';
import stripe from 'simple-icons/icons/stripe.svg?raw';
import supabase from 'simple-icons/icons/supabase.svg?raw';
import telegram from 'simple-icons/icons/telegram.svg?raw';
import terraform from 'simple-icons/icons/terraform.svg?raw';
import typescript from 'simple-icons/icons/typescript.svg?raw';
import vercel from 'simple-icons/icons/vercel.svg?raw';
import x from 'simple-icons/icons/x.svg?raw';
import youtube from 'simple-icons/icons/youtube.svg?raw';
import zapier from 'simple-icons/icons/zapier.svg?raw';
import { logoOf, type Logo } from './logo.ts';

/** Products that connectors, plugins and skills are made for. The key is the name without blanks. */
export const PRODUCT_LOGOS: Readonly<Record<string, Logo>> = {
  airtable: logoOf(airtable),
  asana: logoOf(asana),
  atlassian: logoOf(atlassian),
  cloudflare: logoOf(cloudflare),
  discord: logoOf(discord),
  docker: logoOf(docker),
  dropbox: logoOf(dropbox),
  figma: logoOf(figma),
  firebase: logoOf(firebase),
  github: logoOf(github),
  gitlab: logoOf(gitlab),
  gmail: logoOf(gmail),
  go: logoOf(go),
  google: logoOf(google),
  googlecalendar: logoOf(googlecalendar),
  googledocs: logoOf(googledocs),
  googledrive: logoOf(googledrive),
  googlesheets: logoOf(googlesheets),
  grafana: logoOf(grafana),
  hubspot: logoOf(hubspot),
  huggingface: logoOf(huggingface),
  kubernetes: logoOf(kubernetes),
  linear: logoOf(linear),
  mongodb: logoOf(mongodb),
  netlify: logoOf(netlify),
  notion: logoOf(notion),
  obsidian: logoOf(obsidian),
  postgresql: logoOf(postgresql),
  postman: logoOf(postman),
  python: logoOf(python),
  react: logoOf(react),
  reddit: logoOf(reddit),
  redis: logoOf(redis),
  rust: logoOf(rust),
  sentry: logoOf(sentry),
  shopify: logoOf(shopify),
  stripe: logoOf(stripe),
  supabase: logoOf(supabase),
  telegram: logoOf(telegram),
  terraform: logoOf(terraform),
  typescript: logoOf(typescript),
  vercel: logoOf(vercel),
  x: logoOf(x),
  youtube: logoOf(youtube),
  zapier: logoOf(zapier),
};
